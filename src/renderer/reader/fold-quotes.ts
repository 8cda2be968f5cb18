import { isAttribution, isQuoteHeader, MAX_HEADER_LENGTH, MAX_LINE_LENGTH } from './quote-text.ts'
import { createToggle, UI_ATTR, type UiMark } from './quote-toggle.ts'
import { measureText, type TextMeasure } from './text-measure.ts'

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
  const text = measureText(root)
  const quotes = new Quotes(root, text)
  const fold = findFold(root, quotes, text)
  const first = fold?.nodes[0]
  if (!fold || !first) return
  truncateDeepChain(fold.nodes, quotes)
  if (!leavesOwnContent(root, fold, text)) return
  first.before(createToggle(root.ownerDocument, expanded))
  for (const node of fold.nodes) markFolded(node, expanded, text)
}

/** Which elements of a mail are quotes. Each is judged once. */
class Quotes {
  private readonly root: Element
  private readonly text: TextMeasure
  private readonly judged = new Map<Element, boolean>()
  private readonly attributions = new Map<Node, boolean>()
  private readonly enclosing = new Map<Element, Element | null>()

  constructor(root: Element, text: TextMeasure) {
    this.root = root
    this.text = text
  }

  /** The quotes below an element, in document order. */
  *within(element: Element): Generator<Element> {
    for (const candidate of element.querySelectorAll(QUOTE_SELECTOR)) if (this.isQuote(candidate)) yield candidate
  }

  lastTopLevel(): Element | undefined {
    return [...this.root.querySelectorAll(QUOTE_SELECTOR)].findLast(
      (candidate) => this.isQuote(candidate) && !this.around(candidate)
    )
  }

  isQuote(element: Element): boolean {
    let quote = this.judged.get(element)
    if (quote === undefined) {
      quote = element.matches(QUOTE_SELECTOR) && this.judge(element)
      this.judged.set(element, quote)
    }
    return quote
  }

  /** The nearest quote that the element lies in. */
  around(element: Element): Element | null {
    const parent = element.parentElement
    if (!parent || element === this.root || parent === this.root) return null
    let quote = this.enclosing.get(parent)
    if (quote === undefined) {
      quote = this.isQuote(parent) ? parent : this.around(parent)
      this.enclosing.set(parent, quote)
    }
    return quote
  }

  attributionBefore(element: Element): Node | null {
    const before = this.text.textBefore(element)
    return before && this.isAttribution(before) ? before : null
  }

  private judge(element: Element): boolean {
    const names = [element.getAttribute('class') ?? '', element.id]
    const blockquote = element.localName === 'blockquote'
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
    if (!first || this.text.ink(first) === 0 || this.text.length(first) >= MAX_HEADER_SCAN) return false
    if ((first.textContent ?? '').trim().length >= MAX_LINE_LENGTH) return false
    return (isElement(first) && first.matches(ATTRIBUTION_SELECTOR)) || this.isAttribution(first)
  }

  private isAttribution(node: Node): boolean {
    let attribution = this.attributions.get(node)
    if (attribution === undefined) {
      attribution = this.text.length(node) < MAX_HEADER_SCAN && isAttribution(node.textContent ?? '')
      this.attributions.set(node, attribution)
    }
    return attribution
  }
}

function findFold(root: Element, quotes: Quotes, text: TextMeasure): Fold | null {
  const marker = historyMarker(root, quotes, text)
  if (marker) return { nodes: nodesFrom(marker), attribution: null }
  const quote = quotes.lastTopLevel()
  if (!quote) return null
  const previous = previousElement(quote, text)
  if (previous?.classList.contains('moz-cite-prefix')) return { nodes: [previous, quote], attribution: null }
  return { nodes: [quote], attribution: quotes.attributionBefore(quote) }
}

/** Where the history begins in mail of clients that don't wrap it in an element of its own. */
function historyMarker(root: Element, quotes: Quotes, text: TextMeasure): Element | null {
  const appended = root.querySelector('#appendonsend')
  if (appended && !quotes.around(appended)) return appended

  const reply = root.querySelector('[id*="divRplyFwdMsg" i]')
  if (reply && !quotes.around(reply)) {
    const previous = previousElement(reply, text)
    return previous?.localName === 'hr' ? previous : reply
  }

  for (const block of root.querySelectorAll('div, p, pre')) {
    if (text.ink(block) === 0 || text.ink(block) >= MAX_HEADER_LENGTH || text.length(block) >= MAX_HEADER_SCAN) continue
    if (isQuoteHeader(block.textContent) && !block.closest('blockquote') && !quotes.around(block)) {
      return liftHeader(block, root, text)
    }
  }
  return null
}

/** The outermost element that holds nothing but the header. */
function liftHeader(header: Element, root: Element, text: TextMeasure): Element {
  const parent = header.parentElement
  if (!parent || parent === root || text.ink(parent) !== text.ink(header)) return header
  return liftHeader(parent, root, text)
}

function truncateDeepChain(nodes: readonly Node[], quotes: Quotes): void {
  const elements = nodes.filter(isElement)
  let level = elements.find((element) => quotes.isQuote(element)) ?? firstOf(elements, quotes)
  for (let depth = 1; level && depth <= MAX_QUOTE_DEPTH; depth++) level = firstOf([level], quotes)
  if (!level) return
  const note = level.ownerDocument.createElement('p')
  note.setAttribute(UI_ATTR, 'quote-note' satisfies UiMark)
  note.textContent = DEEP_QUOTE_NOTE
  level.before(note)
  level.setAttribute(UI_ATTR, 'quote-truncated' satisfies UiMark)
}

function firstOf(elements: readonly Element[], quotes: Quotes): Element | undefined {
  for (const element of elements) for (const quote of quotes.within(element)) return quote
  return undefined
}

/** A mail that is nothing but its quote is shown in full. */
function leavesOwnContent(root: Element, { nodes, attribution }: Fold, text: TextMeasure): boolean {
  const folded = nodes.reduce((sum, node) => sum + text.shown(node), attribution ? text.shown(attribution) : 0)
  return text.shown(root) > folded || countImages(root) > nodes.reduce((sum, node) => sum + countImages(node), 0)
}

function countImages(node: Node): number {
  if (!isElement(node)) return 0
  return node.querySelectorAll('img').length + (node.localName === 'img' ? 1 : 0)
}

function markFolded(node: ChildNode, expanded: boolean, text: TextMeasure): void {
  if (isElement(node)) {
    node.setAttribute(UI_ATTR, 'quote' satisfies UiMark)
    node.toggleAttribute('hidden', !expanded)
  } else if (text.ink(node) > 0) {
    const span = (node.ownerDocument as Document).createElement('span')
    node.replaceWith(span)
    span.append(node)
    markFolded(span, expanded, text)
  }
}

function nodesFrom(first: ChildNode): readonly ChildNode[] {
  const nodes: ChildNode[] = []
  for (let node: ChildNode | null = first; node; node = node.nextSibling) nodes.push(node)
  return nodes
}

/** The element before a node, unless there is text between them. */
function previousElement(node: Node, text: TextMeasure): Element | null {
  for (let previous = node.previousSibling; previous; previous = previous.previousSibling) {
    if (isElement(previous)) return previous
    if (text.ink(previous) > 0) return null
  }
  return null
}

/** Nodes of another document are no instances of this one's classes. */
function isElement(node: Node): node is Element {
  return node.nodeType === Node.ELEMENT_NODE
}
