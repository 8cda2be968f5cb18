import { colorTone } from './color-tone.ts'

/**
 * A mail brings its content, not its page: that is the reader's. Two things about the page matter all the same,
 * and move to an element around the content: which way it is read, and dark paper, without which light text
 * could not be seen.
 */
export function keepPaper(body: HTMLElement): HTMLElement {
  const direction = body.dir || body.ownerDocument.documentElement.dir
  const paper = body.style.backgroundColor || body.getAttribute('bgcolor') || ''
  const dark = paper !== '' && colorTone(paper) === 'dark'
  if (direction === '' && !dark) return body

  const sheet = body.ownerDocument.createElement('div')
  if (direction !== '') sheet.dir = direction
  if (dark) {
    sheet.style.cssText = body.style.cssText
    // No light colour unless the mail names one: its text may stand on a white sheet.
    sheet.style.color ||= body.getAttribute('text') ?? ''
    sheet.style.backgroundColor = paper
  }
  while (body.firstChild) sheet.append(body.firstChild)
  body.append(sheet)
  return body
}
