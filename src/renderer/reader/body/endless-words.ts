/** Breaking a word amid kerned letters has the browser set them anew at every line: 5 seconds for 100 KB. */
const MAX_WORD_CHARS = 1000

/** Set on everything, as every `font` of a mail's own turns kerning on again. */
const UNKERNED = '*{font-kerning:none!important;font-variant-ligatures:none!important}'

export function hasEndlessWord(text: string): boolean {
  return text.length > MAX_WORD_CHARS && text.split(/[ \t\n]/).some(({ length }) => length > MAX_WORD_CHARS)
}

/** Has a mail with an endless word set without kerning. A word may run through many elements. */
export function unkernEndlessWords(body: Element): void {
  const texts = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  let text = ''
  for (let node = texts.nextNode(); node; node = texts.nextNode()) {
    if (node.parentElement?.localName !== 'style') text += node.nodeValue
  }
  if (hasEndlessWord(text)) body.appendChild(body.ownerDocument.createElement('style')).textContent = UNKERNED
}

/** More marks on one letter are no language, and the browser takes the square of their number to place them. */
const PILED_MARKS = /(\p{M}{30})\p{M}+/gu

export function withoutPiledMarks(html: string): string {
  return html.replace(PILED_MARKS, '$1')
}
