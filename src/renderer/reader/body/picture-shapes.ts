/** How many pixels each unit has that no screen or font changes. */
const PIXELS: Readonly<Record<string, number>> = {
  px: 1,
  pt: 96 / 72,
  pc: 16,
  in: 96,
  cm: 96 / 2.54,
  mm: 96 / 25.4
}
const LENGTH = /^([\d.]+)([a-z]+)$/i

/** Hardly a reader is narrower. Logos and faces stay as they are. */
const ALWAYS_FITS = 400

/**
 * Office programs fix both sides of a pasted screenshot. Where the reader is too narrow for it, its width gives way,
 * and its height has to follow.
 */
export function keepPictureShapes(body: Element): void {
  for (const image of body.querySelectorAll<HTMLImageElement>('img[style*="height" i]')) {
    const width = pixelsOf(image.style.width)
    const height = pixelsOf(image.style.height)
    if (!(width > ALWAYS_FITS && height > 0)) continue
    image.style.aspectRatio = `${width} / ${height}`
    image.style.height = 'auto'
  }
}

function pixelsOf(length: string): number {
  const [, amount, unit = ''] = LENGTH.exec(length) ?? []
  return Number(amount) * (PIXELS[unit.toLowerCase()] ?? Number.NaN)
}
