/**
 * Marks what the reader itself puts into a mail document. The sanitiser takes the attribute away from
 * everything that comes with a mail, so no mail can pass off its own elements as the reader's.
 */
export const UI_ATTR = 'data-pelliwick-ui'

/** What a marked element is. */
export type UiMark = 'quote-toggle' | 'quote' | 'quote-note' | 'quote-truncated'

const SHOW_LABEL = 'Show quoted text'
const HIDE_LABEL = 'Hide quoted text'
const DOTS = 3

/** Nothing of a mail's own rules may show what is folded away. */
export const QUOTE_STYLE = `
[${UI_ATTR}="quote-toggle"]{all:unset;box-sizing:border-box;display:flex;align-items:center;justify-content:center;gap:4px;width:36px;height:20px;margin:8px 0 0;border-radius:10px;background:rgba(60,66,82,.1);cursor:pointer}
[${UI_ATTR}="quote-toggle"]:hover{background:rgba(60,66,82,.2)}
[${UI_ATTR}="quote-toggle"]:focus-visible{outline:2px solid #4a90f5;outline-offset:-2px}
[${UI_ATTR}="quote-toggle"]>span{width:4px;height:4px;border-radius:50%;background:#656872}
[${UI_ATTR}="quote"][hidden],[${UI_ATTR}="quote-truncated"]{display:none!important}
[${UI_ATTR}="quote-note"]{margin:12px 0 0;color:#6e6e73;font-size:14px}
`

export function markedAs(mark: UiMark): string {
  return `[${UI_ATTR}="${mark}"]`
}

export function createToggle(document: Document, expanded: boolean): HTMLElement {
  const toggle = document.createElement('button')
  toggle.type = 'button'
  toggle.setAttribute(UI_ATTR, 'quote-toggle' satisfies UiMark)
  for (let dot = 0; dot < DOTS; dot++) toggle.append(document.createElement('span'))
  setToggleState(toggle, expanded)
  return toggle
}

/** The same button as text. */
export function toggleMarkup(expanded: boolean): string {
  const mark: UiMark = 'quote-toggle'
  const label = toggleLabel(expanded)
  return `<button type="button" ${UI_ATTR}="${mark}" aria-expanded="${expanded}" aria-label="${label}" title="${label}">${'<span></span>'.repeat(DOTS)}</button>`
}

/** Shows or hides the folded quote of a mail document. */
export function toggleQuotes(document: Document): void {
  const toggle = document.querySelector(markedAs('quote-toggle'))
  if (!toggle) return
  const expanded = toggle.getAttribute('aria-expanded') !== 'true'
  for (const quote of document.querySelectorAll(markedAs('quote'))) quote.toggleAttribute('hidden', !expanded)
  setToggleState(toggle, expanded)
}

function setToggleState(toggle: Element, expanded: boolean): void {
  toggle.setAttribute('aria-expanded', String(expanded))
  toggle.setAttribute('aria-label', toggleLabel(expanded))
  toggle.setAttribute('title', toggleLabel(expanded))
}

function toggleLabel(expanded: boolean): string {
  return expanded ? HIDE_LABEL : SHOW_LABEL
}
