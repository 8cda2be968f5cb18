import { parseOwnHtml } from '../../kit/parse-html.ts'

const TABLE_STYLE = 'border-collapse:collapse;margin:1em 0'
const CELL_STYLE = 'border:1px solid #ccc;padding:4px 8px;vertical-align:top'

/** The editor's HTML in the form in which other programs, which lack our style sheet, show what the writer saw. */
export function outgoingHtml(html: string): string {
  const { body } = parseOwnHtml(html)
  settleDirections(body)
  drawTables(body)
  for (const item of body.querySelectorAll('li, td, th')) unwrapOnlyParagraph(item)
  // Elsewhere a paragraph without content has no height, and the empty lines between the others would go.
  for (const empty of body.querySelectorAll('p:empty')) empty.append(body.ownerDocument.createElement('br'))
  // As in a quote: phones shrink a letter until its widest line fits.
  for (const link of body.querySelectorAll('a')) link.setAttribute('style', 'word-wrap:break-word')
  keepSpaces(body)
  return body.innerHTML
}

/** Not every program knows "auto", and on a list or a table it doesn't look into the paragraphs. */
function settleDirections(body: HTMLElement): void {
  const blocks = Array.from(body.querySelectorAll('[dir]'))
  const rightToLeft = new Set(blocks.filter((block) => (block.querySelector('p') ?? block).matches(':dir(rtl)')))
  for (const block of blocks) {
    block.removeAttribute('dir')
    const inherits = block.matches('br, li, tr') || block.matches(':dir(rtl)') === rightToLeft.has(block)
    if (!inherits) block.setAttribute('dir', rightToLeft.has(block) ? 'rtl' : 'ltr')
  }
}

function drawTables(body: HTMLElement): void {
  for (const columns of body.querySelectorAll('colgroup')) columns.remove()
  for (const table of body.querySelectorAll('table')) table.setAttribute('style', TABLE_STYLE)
  for (const cell of body.querySelectorAll<HTMLTableCellElement>('td, th')) {
    const { textAlign } = cell.style
    cell.setAttribute('style', textAlign ? `${CELL_STYLE};text-align:${textAlign}` : CELL_STYLE)
    for (const span of ['colspan', 'rowspan']) if (cell.getAttribute(span) === '1') cell.removeAttribute(span)
    cell.removeAttribute('colwidth')
  }
}

/** Its margins would set the items of a list apart like paragraphs. */
function unwrapOnlyParagraph(item: Element): void {
  const [paragraph, another] = item.querySelectorAll<HTMLElement>(':scope > p')
  if (!paragraph || another) return
  // Words that run against their list stay beside their bullet.
  const words = Object.assign(item.ownerDocument.createElement('span'), { dir: paragraph.dir })
  words.append(...paragraph.childNodes)
  paragraph.replaceWith(...(words.dir ? [words] : words.childNodes))
}

/** HTML shows a tab or a run of spaces as one space, and none at the beginning of a line. */
function keepSpaces(body: HTMLElement): void {
  const texts = body.ownerDocument.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  for (let node = texts.nextNode(); node?.nodeValue; node = texts.nextNode()) {
    const { previousSibling, parentElement } = node
    const beginsLine = previousSibling ? previousSibling.nodeName === 'BR' : parentElement?.matches('p, li')
    const text = node.nodeValue.replaceAll('\t', '    ')
    node.nodeValue = text.replace(beginsLine ? /^ | (?= )/g : / (?= )/g, '\u00a0')
  }
}
