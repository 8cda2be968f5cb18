/** Below this a background is dark, and the text on it is light. */
const DARK_LUMINANCE = 0.35

/**
 * A mail brings its content, not its page: that is the reader's. Two things about the page matter all the same,
 * and move to an element around the content: which way it is read, and dark paper, without which light text
 * could not be seen.
 */
export function keepPaper(body: HTMLElement): HTMLElement {
  const direction = body.dir || body.ownerDocument.documentElement.dir
  const paper = body.style.backgroundColor || body.getAttribute('bgcolor') || ''
  const dark = paper !== '' && isDark(paper)
  if (direction === '' && !dark) return body

  const sheet = body.ownerDocument.createElement('div')
  if (direction !== '') sheet.dir = direction
  if (dark) {
    sheet.style.cssText = `color: #fff; ${body.style.cssText}`
    sheet.style.backgroundColor = paper
  }
  while (body.firstChild) sheet.append(body.firstChild)
  body.append(sheet)
  return body
}

function isDark(color: string): boolean {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return false
  // The canvas spells every opaque colour the same way, and passes over what is none.
  context.fillStyle = '#fff'
  context.fillStyle = color
  const [, red = '', green = '', blue = ''] = /^#(..)(..)(..)$/.exec(String(context.fillStyle)) ?? [
    '',
    'ff',
    'ff',
    'ff'
  ]
  const light = (part: string) => Number.parseInt(part, 16) / 255
  return 0.2126 * light(red) + 0.7152 * light(green) + 0.0722 * light(blue) < DARK_LUMINANCE
}
