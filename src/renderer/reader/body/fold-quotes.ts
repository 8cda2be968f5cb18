import { isAttribution, isQuoteHeader, MAX_LINE_LENGTH, mayBeginHeader } from '../../../shared/quote-text.ts'
import { squashWhitespace } from '../../../shared/text.ts'
import { createToggle, UI_ATTR, type UiMark } from './quote-toggle.ts'

/** Quotes nested deeper than this are never shown: nobody reads them, and they cost the most room. */
const MAX_QUOTE_DEPTH = 10
/** A block as long as this introduces no quote, whatever it begins with. */
const MAX_HEADER_SCAN = 4000
const DEEP_QUOTE_NOTE = 'Older quoted messages are not shown.'

const QUOTE_SELECTOR = [
  '.gmail_quote_container',
  '[class*="quote" i]',
  '[id*="quote" i]',
  '[id*="divRplyFwdMsg" i]',
  'div.zmail_extra',
  'div[style*="border-left" i]',
  'blockquote'
].join()

const PROVIDER_QUOTE = /(?:^|[\s_-])(?:gmail|yahoo|protonmail|tutanota|netease|mail|email)[_-]?quoted?(?:$|[\s_-])/i
const ATTRIBUTION_SELECTOR = '.reply-header, .gmail_attr, .forward-info, .moz-cite-prefix, [id*="divRplyFwdMsg" i]'
/** What these hold is text to the document, but nobody reads it. */
const UNREAD = new Set(['style', 'title'])
const BORDER_LEFT = /border-left\s*:(?!\s*(?:none|0(?![\d.])))/i

/** Siblings that are folded together, and the line before them that says who wrote them. */
interface Fold {
  readonly nodes: readonly ChildNode[]
  readonly attribution: Node | null
}

/**
 * Folds the history that mail clients append below a reply, so that a mail opens on what its sender wrote.
 * Works in place on a sanitised tree.
 */
export function foldQuotes(root: HTMLElement, { expanded }: { readonly expanded: boolean }): void {
  const quotes = new Quotes(root)
  const fold = findFold(root, quotes)
  const first = fold?.nodes[0]
  if (!fold || !first) return
  truncateDeepChain(fold.nodes, quotes)
  if (!leavesOwnContent(root, fold)) return
  first.before(createToggle(root.ownerDocument, expanded))
  for (const node of fold.nodes) markFolded(node, expanded)
}

/** Which elements of a mail are quotes. Everything is judged once, or a mail made of quotes would take for ever. */
class Quotes {
  private readonly root: Element
  private readonly judged = new Map<Element, boolean>()
  private readonly attributions = new Map<Node, boolean>()
  private readonly textsBefore = new Map<Node, Node | null>()
  private readonly enclosing = new Map<Element, Element | null>()

  constructor(root: Element) {
    this.root = root
  }

  /** The first quote below an element, in document order. */
  firstWithin(element: Element): Element | undefined {
    for (const candidate of element.querySelectorAll(QUOTE_SELECTOR)) if (this.isQuote(candidate)) return candidate
    return undefined
  }

  topLevel(): readonly Element[] {
    return [...this.root.querySelectorAll(QUOTE_SELECTOR)].filter(
      (candidate) => this.isQuote(candidate) && !this.around(candidate)
    )
  }

  isQuote(element: Element): boolean {
    return remember(this.judged, element, () => element.matches(QUOTE_SELECTOR) && this.judge(element))
  }

  /** The nearest quote that the element lies in. */
  around(element: Element): Element | null {
    const parent = element.parentElement
    if (!parent || element === this.root || parent === this.root) return null
    return remember(this.enclosing, parent, () => (this.isQuote(parent) ? parent : this.around(parent)))
  }

  attributionBefore(element: Element): Node | null {
    const before = this.textBefore(element)
    return before && this.isAttribution(before) ? before : null
  }

  private judge(element: Element): boolean {
    const names = [element.getAttribute('class') ?? '', element.id]
    const blockquote = element.localName === 'blockquote'
    // Gmail gives what is written below a quote the same name.
    if (element.matches('.gmail_quote + div.gmail_quote') && !element.querySelector('blockquote')) return false
    if (
      element.classList.contains('gmail_quote_container') ||
      (blockquote && element.getAttribute('type')?.toLowerCase() === 'cite') ||
      element.matches('div.zmail_extra, [id*="divRplyFwdMsg" i]') ||
      names.some((name) => PROVIDER_QUOTE.test(name))
    ) {
      return true
    }
    if (names.some((name) => /quote/i.test(name))) return this.isIntroduced(element)
    if (element.localName === 'div') {
      return BORDER_LEFT.test(element.getAttribute('style') ?? '') && this.attributionBefore(element) !== null
    }
    return blockquote && this.isIntroduced(element)
  }

  private isIntroduced(element: Element): boolean {
    return this.attributionBefore(element) !== null || this.startsWithAttribution(element)
  }

  private startsWithAttribution(element: Element): boolean {
    const first = element.firstChild
    const text = first?.textContent ?? ''
    if (!first || !hasInk(text) || text.length >= MAX_HEADER_SCAN || text.trim().length >= MAX_LINE_LENGTH) return false
    return (isElement(first) && first.matches(ATTRIBUTION_SELECTOR)) || this.isAttribution(first)
  }

  private isAttribution(node: Node): boolean {
    return remember(this.attributions, node, () => {
      const text = node.textContent ?? ''
      return text.length < MAX_HEADER_SCAN && isAttribution(text)
    })
  }

  /** The nearest sibling before the node that has text. */
  private textBefore(node: Node): Node | null {
    const passed = [node]
    let found: Node | null = null
    for (let sibling = node.previousSibling; sibling; sibling = sibling.previousSibling) {
      const known = this.textsBefore.get(sibling)
      found = hasInk(sibling.textContent) ? sibling : (known ?? null)
      if (found || known === null) break
      passed.push(sibling)
    }
    for (const each of passed) this.textsBefore.set(each, found)
    return found
  }
}

function remember<Key, Value>(answers: Map<Key, Value>, key: Key, find: () => Value): Value {
  const known = answers.get(key)
  if (known !== undefined) return known
  const answer = find()
  answers.set(key, answer)
  return answer
}

function findFold(root: Element, quotes: Quotes): Fold | null {
  const marker = historyMarker(root, quotes)
  if (marker) return { nodes: nodesFrom(marker), attribution: null }
  const [quote, earlier] = quotes.topLevel().slice(-2).reverse()
  if (!quote) return null
  // The last point of a mail that answers point by point is no history.
  if (earlier && hasTextBetween(earlier, quote, root) && hasTextBetween(quote, null, root)) return null
  if (hasAnswers(quote)) return null
  const previous = previousElement(quote)
  if (previous?.classList.contains('moz-cite-prefix')) return { nodes: [previous, quote], attribution: null }
  return { nodes: [quote], attribution: quotes.attributionBefore(quote) }
}

/** Gmail leaves what is written between the lines of a quote within the element of the whole quote. */
function hasAnswers(quote: Element): boolean {
  let node = quote.querySelector('div:scope > blockquote.gmail_quote')?.nextSibling
  for (; node; node = node.nextSibling) if (node.nodeName !== 'BLOCKQUOTE' && hasInk(node.textContent)) return true
  return false
}

/** Where the history begins in mail of clients that don't wrap it in an element of its own. */
function historyMarker(root: Element, quotes: Quotes): Element | null {
  const appended = root.querySelector('#appendonsend')
  if (appended && !quotes.around(appended)) return appended
  const reply = root.querySelector('[id*="divRplyFwdMsg" i]')
  if (reply && !quotes.around(reply)) {
    const previous = previousElement(reply)
    return previous?.localName === 'hr' ? previous : reply
  }
  const header = findHeader(root, quotes)
  return header && liftHeader(header, root)
}

function hasTextBetween(element: Element, next: Element | null, root: Element): boolean {
  const between = root.ownerDocument.createRange()
  between.selectNodeContents(root)
  between.setStartAfter(element)
  if (next) between.setEndBefore(next)
  return hasInk(between.toString())
}

/**
 * The first block that is nothing but the header of a quoted message. Most mail has none, so the search looks
 * at how each text begins, and only then at the blocks that begin with it.
 */
function findHeader(root: Element, quotes: Quotes): Element | null {
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  let before: Node | null = null
  for (let text = texts.nextNode(); text; text = texts.nextNode()) {
    if (!hasInk(text.nodeValue)) continue
    const header = mayBeginHeader(text.nodeValue ?? '') && headerBeginningWith(text, before, root, quotes)
    if (header) return header
    before = text
  }
  return null
}

function headerBeginningWith(text: Node, before: Node | null, root: Element, quotes: Quotes): Element | null {
  let header: Element | null = null
  let judged = { length: 0, isHeader: false }
  for (let block = text.parentElement; block && block !== root; block = block.parentElement) {
    const content = block.textContent
    // What lies around a block that is too long or begins earlier is no better.
    if (block.contains(before) || content.length >= MAX_HEADER_SCAN) break
    // A block that only wraps another has the same text.
    if (content.length !== judged.length) judged = { length: content.length, isHeader: isQuoteHeader(content) }
    if (judged.isHeader && block.matches('div, p, pre') && !block.closest('blockquote') && !quotes.around(block)) {
      header = block
    }
  }
  return header
}

/** The outermost element that holds nothing but the header. */
function liftHeader(header: Element, root: Element): Element {
  const parent = header.parentElement
  const alone = parent && squashWhitespace(parent.textContent) === squashWhitespace(header.textContent)
  return alone && parent !== root ? liftHeader(parent, root) : header
}

function truncateDeepChain(nodes: readonly Node[], quotes: Quotes): void {
  const elements = nodes.filter(isElement)
  let level = elements.find((element) => quotes.isQuote(element))
  for (const element of elements) level ??= quotes.firstWithin(element)
  for (let depth = 1; level && depth <= MAX_QUOTE_DEPTH; depth++) level = quotes.firstWithin(level)
  if (!level) return
  const note = level.ownerDocument.createElement('p')
  note.setAttribute(UI_ATTR, 'quote-note' satisfies UiMark)
  note.textContent = DEEP_QUOTE_NOTE
  level.before(note)
  level.setAttribute(UI_ATTR, 'quote-truncated' satisfies UiMark)
}

/** A mail that is nothing but its quote is shown in full. */
function leavesOwnContent(root: Element, { nodes, attribution }: Fold): boolean {
  const quoted = new Set<Node | null>([...nodes, attribution])
  const own = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) =>
    quoted.has(node) || (isElement(node) && UNREAD.has(node.localName))
      ? NodeFilter.FILTER_REJECT
      : NodeFilter.FILTER_ACCEPT
  )
  for (let node = own.nextNode(); node; node = own.nextNode()) if (hasInk(node.nodeValue)) return true
  return countImages(root) > nodes.reduce((sum, node) => sum + countImages(node), 0)
}

function countImages(node: Node): number {
  if (!isElement(node)) return 0
  return node.querySelectorAll('img').length + (node.localName === 'img' ? 1 : 0)
}

function markFolded(node: ChildNode, expanded: boolean): void {
  if (isElement(node)) {
    node.setAttribute(UI_ATTR, 'quote' satisfies UiMark)
    node.toggleAttribute('hidden', !expanded)
  } else if (node.nodeType === Node.TEXT_NODE && hasInk(node.nodeValue)) {
    const span = (node.ownerDocument as Document).createElement('span')
    node.replaceWith(span)
    span.append(node)
    markFolded(span, expanded)
  }
}

function nodesFrom(first: ChildNode): readonly ChildNode[] {
  const nodes: ChildNode[] = []
  for (let node: ChildNode | null = first; node; node = node.nextSibling) nodes.push(node)
  return nodes
}

/** The element before a node, unless there is text between them. */
function previousElement(node: Node): Element | null {
  for (let previous = node.previousSibling; previous; previous = previous.previousSibling) {
    if (isElement(previous)) return previous
    if (previous.nodeType === Node.TEXT_NODE && hasInk(previous.nodeValue)) return null
  }
  return null
}

function hasInk(text: string | null): boolean {
  return text !== null && /\S/.test(text)
}

/** Nodes of another document are no instances of this one's classes. */
function isElement(node: Node): node is Element {
  return node.nodeType === Node.ELEMENT_NODE
}
