import type { SelectionSource } from '../selection-edits.ts'
import { contextAround } from './context-around.ts'

// Nodes of a mail's frame are no instances of this window's classes, so nothing here asks with `instanceof`.

const BLOCKS = 'p, li, td, th, dd, dt, blockquote, pre, h1, h2, h3, h4, h5, h6, div'
/** The draft's body has a toolbar of its own, and a toolbar needs none. */
const MANAGED_SELECTION = '[data-selection-managed], [data-selection-ui]'

type TextControl = HTMLInputElement | HTMLTextAreaElement

interface Anchor {
  readonly node: Node
  readonly offset: number
}

/** Text that is selected in a document, or in one of its fields. */
export type PageSelection = SelectionSource & {
  /** Where it began and ended when it was read; a range moves on. */
  readonly anchorStart: Anchor
  readonly anchorEnd: Anchor
} & ({ readonly range: Range } | { readonly control: TextControl })

/** While a field has the focus, only what is selected in it counts. */
export function readPageSelection(document: Document): PageSelection | null {
  const focused = document.activeElement
  return isTextControl(focused) ? readControl(focused) : readRange(document)
}

export function sameSelection(one: PageSelection | null, other: PageSelection | null): boolean {
  if (!one || !other) return one === other
  const same = (a: Anchor, b: Anchor) => a.node === b.node && a.offset === b.offset
  return one.text === other.text && same(one.anchorStart, other.anchorStart) && same(one.anchorEnd, other.anchorEnd)
}

/** The element of the page that the selection belongs to: for one in a mail, its frame. */
export function selectionSource({ anchorStart: { node } }: PageSelection): Element {
  return frameOf(node) ?? elementOf(node) ?? document.body
}

/** Where the selection is now, in the window. */
export function selectionRect(selection: PageSelection): DOMRect {
  const { x, y, width, height } = ('range' in selection ? selection.range : selection.control).getBoundingClientRect()
  const frame = frameOf(selection.anchorStart.node)?.getBoundingClientRect()
  return new DOMRect(x + (frame?.x ?? 0), y + (frame?.y ?? 0), width, height)
}

function readControl(control: TextControl): PageSelection | null {
  const { selectionStart: start, selectionEnd: end, value, type } = control
  if (type === 'password' || start === null || end === null || isManaged(control)) return null
  const source = sourceOf(value.slice(start, end), value)
  const at = (offset: number) => ({ node: control, offset })
  return source && { ...source, control, anchorStart: at(start), anchorEnd: at(end) }
}

function readRange(document: Document): PageSelection | null {
  const selection = document.getSelection()
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return null
  const range = selection.getRangeAt(0).cloneRange()
  const { startContainer, startOffset, endContainer, endOffset, commonAncestorContainer } = range
  if (!document.body.contains(commonAncestorContainer) || [startContainer, endContainer].some(isManaged)) return null
  const source = sourceOf(selection.toString(), blockText(range))
  const anchorStart = { node: startContainer, offset: startOffset }
  return source && { ...source, range, anchorStart, anchorEnd: { node: endContainer, offset: endOffset } }
}

function sourceOf(selected: string, around: string): SelectionSource | null {
  const text = selected.trim()
  if (text === '') return null
  const context = contextAround(around, text)
  return { text, ...(context !== undefined && { context }) }
}

/** As it is drawn: what a sender has hidden beside the words is not for the model, either. */
function blockText({ commonAncestorContainer }: Range): string {
  const element = elementOf(commonAncestorContainer)
  const block: Partial<HTMLElement> | null = element?.closest<HTMLElement>(BLOCKS) ?? element
  // biome-ignore lint/performance/useDomNodeTextContent: the text as drawn is what is wanted.
  return block?.innerText ?? ''
}

function isTextControl(element: Element | null): element is TextControl {
  return element?.matches('input, textarea') ?? false
}

function isManaged(node: Node): boolean {
  return Boolean(elementOf(node)?.closest(MANAGED_SELECTION))
}

function elementOf(node: Node): Element | null {
  return node.nodeType === Node.ELEMENT_NODE ? (node as Element) : node.parentElement
}

function frameOf({ ownerDocument }: Node): Element | null {
  return ownerDocument === document ? null : (ownerDocument?.defaultView?.frameElement ?? null)
}
