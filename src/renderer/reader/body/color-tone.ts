/** Below this a background is dark, and the text on it is light. */
const DARK_LUMINANCE = 0.35
const MOSTLY_OPAQUE = 200

export type Tone = 'dark' | 'light'

let context: OffscreenCanvasRenderingContext2D | null = null

/** How a colour looks as a background, in whatever spelling. None where it is no colour, or one sees through it. */
export function colorTone(color: string): Tone | undefined {
  context ??= new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })
  if (!context) return undefined
  context.clearRect(0, 0, 1, 1)
  // The canvas passes over what is no colour.
  context.fillStyle = 'transparent'
  context.fillStyle = color
  context.fillRect(0, 0, 1, 1)
  const [red = 0, green = 0, blue = 0, alpha = 0] = context.getImageData(0, 0, 1, 1).data
  if (alpha < MOSTLY_OPAQUE) return undefined
  return (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255 < DARK_LUMINANCE ? 'dark' : 'light'
}
