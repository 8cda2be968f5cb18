import { htmlToText } from '../../shared/html-to-text.ts'
import { parseForeignHtml, parseOwnHtml } from '../kit/parse-html.ts'
import { TextLines } from './text-lines.ts'

const names = (list: string): ReadonlySet<string> => new Set(list.split(' '))
const NEVER_SHOWN = names('script style title template noscript noembed noframes iframe select svg')
const PARAGRAPHS = names('p h1 h2 h3 h4 h5 h6 pre hr dl figure blockquote ul ol')
const BLOCKS = names(
  'div section article header footer main nav aside address center form table caption tr td th li dt dd'
)
const CELL_SEPARATOR = ' | '

/** What an element inherits from those around it. */
interface Context {
  readonly lines: TextLines
  readonly keepsSpaces: boolean
  readonly inList: boolean
}

/**
 * What HTML shows, as plain text that keeps its lists, quotes, links and table rows. Takes hostile mail: it is
 * parsed in an inert document, and what it hides stays out.
 */
export function textOfHtml(html: string): string {
  const document = parseForeignHtml(html)
  return document ? linesOf(document.body, false).join('\n') : htmlToText(html)
}

/** The same for what the editor wrote, where every space was typed. */
export function textOfBody(html: string): string {
  return linesOf(parseOwnHtml(html).body, true).join('\n')
}

/** What follows a link's words: its address, unless the words are that, or there are none. */
export function addressAfter(words: string, href: string): string {
  const address = href.trim()
  if (words.trim() === '' || !/^(?:https?|mailto|tel):/i.test(address) || bare(words.trim()) === bare(address))
    return ''
  return ` <${address.replace(/^mailto:/i, '').replace(/\s/g, encodeURIComponent)}>`
}

function linesOf(element: HTMLElement, keepsSpaces: boolean): readonly string[] {
  const lines = new TextLines()
  writeChildren(element, { lines, keepsSpaces, inList: false })
  return lines.finish()
}

function writeChildren(parent: HTMLElement, context: Context): void {
  let number = parent instanceof HTMLOListElement ? parent.start : undefined
  for (const node of childrenOf(parent)) {
    if (node instanceof Text) writeText(node.data, context)
    if (!isShown(node)) continue
    if (!(node instanceof HTMLLIElement)) {
      writeElement(node, context)
      continue
    }
    if (number !== undefined && node.hasAttribute('value')) number = node.value
    const mark = number === undefined ? '- ' : `${number++}. `
    context.lines.marked(mark, ' '.repeat(mark.length), () => writeChildren(node, { ...context, inList: true }))
  }
}

/** A form's fields stand in for its properties of the same name, so nothing is asked of a form itself. */
function childrenOf(parent: HTMLElement): ChildNode[] {
  return Array.from(Reflect.get(Node.prototype, 'childNodes', parent))
}

function isShown(node: Node): node is HTMLElement {
  if (!(node instanceof HTMLElement)) return false
  const { display, visibility } = styleOf(node)
  const hidden = Element.prototype.hasAttribute.call(node, 'hidden')
  return !hidden && display !== 'none' && !['hidden', 'collapse'].includes(visibility) && !NEVER_SHOWN.has(nameOf(node))
}

const styleOf = (element: HTMLElement): CSSStyleDeclaration => Reflect.get(HTMLElement.prototype, 'style', element)
const nameOf = (element: HTMLElement): string => Reflect.get(Element.prototype, 'localName', element)

function writeText(text: string, { lines, keepsSpaces }: Context): void {
  if (!keepsSpaces) {
    lines.words(text)
    return
  }
  for (const [index, line] of text.split('\n').entries()) {
    if (index > 0) lines.lineBreak()
    lines.verbatim(line)
  }
}

function writeElement(element: HTMLElement, outer: Context): void {
  const { lines } = outer
  const name = nameOf(element)
  const keepsSpaces = outer.keepsSpaces || name === 'pre' || /^(?:pre|break-spaces)/.test(styleOf(element).whiteSpace)
  const context = { ...outer, keepsSpaces }
  endBlock(element, context)
  if (name === 'br') lines.lineBreak()
  else if (element instanceof HTMLImageElement) lines.words(describePicture(element))
  else if (name === 'blockquote') lines.marked('> ', '> ', () => writeChildren(element, context))
  else if (element instanceof HTMLTableRowElement) writeRow(element, context)
  else if (element instanceof HTMLAnchorElement) writeLink(element, context)
  else writeChildren(element, context)
  endBlock(element, context)
}

function endBlock(element: HTMLElement, { lines, inList }: Context): void {
  const name = nameOf(element)
  if (!PARAGRAPHS.has(name) && !BLOCKS.has(name)) return
  if (!inList && standsApart(element, name)) lines.endParagraph()
  else lines.endLine()
}

/** Some mailers write every line as a paragraph without margins, and lay out the page with tables. */
function standsApart(element: HTMLElement, name: string): boolean {
  if (name === 'p')
    return !element.className.startsWith('Mso') && !/^0(?:\.0+\d*)?[a-z]*$/.test(element.style.marginBottom)
  return name === 'table' ? element.querySelector('table') === null : PARAGRAPHS.has(name)
}

/** A row of values is one line. One that only lays out a page is read cell after cell. */
function writeRow(row: HTMLTableRowElement, context: Context): void {
  const cells = Array.from(row.cells).filter(isShown)
  // Where every space counts, so does every empty cell.
  const holdsValues =
    row.querySelector('table') === null && cells.filter(hasWords).length > (context.keepsSpaces ? 0 : 1)
  if (!holdsValues) {
    writeChildren(row, context)
    return
  }
  const values = cells.map((cell) => linesOf(cell, false).filter(Boolean).join(' ').trim())
  context.lines.verbatim(values.join(CELL_SEPARATOR))
}

const hasWords = (element: Element) => /\S/.test(element.textContent)

/** In brackets, since nobody has read these words in the mail. An emoji that came as a picture stands for itself. */
function describePicture({ alt }: HTMLImageElement): string {
  return /[\p{L}\p{N}]/u.test(alt) ? `[${alt.trim()}]` : alt
}

function writeLink(link: HTMLAnchorElement, context: Context): void {
  writeChildren(link, context)
  const words = link.textContent.trim() || (link.querySelector('img')?.alt ?? '')
  context.lines.words(addressAfter(words, link.getAttribute('href') ?? ''))
}

function bare(address: string): string {
  return address.replace(/^(?:https?:\/\/|mailto:|tel:)|\/$/gi, '').toLowerCase()
}
