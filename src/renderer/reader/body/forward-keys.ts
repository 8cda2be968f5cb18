/** With the command or control key held, these edit or search the text they are pressed in. */
const EDIT_KEYS = new Set(['a', 'c', 'x', 'v', 'f', 'g', 'z', 'y'])
const EDITABLE = 'input, textarea, select, [contenteditable]:not([contenteditable="false" i])'
/** The space bar presses these. */
const PRESSED_BY_SPACE = 'button, summary, audio, video'
/** How much of the reader the space bar moves on, so that one finds the line again. */
const PAGE_SHARE = 0.9

/** Repeats a key press on the frame, so that the window's shortcuts work while a mail has the focus. */
export function forwardKeydown(frame: HTMLIFrameElement, event: KeyboardEvent): void {
  if (staysInMail(event)) return
  const { key, code, location, metaKey, ctrlKey, altKey, shiftKey, repeat } = event
  const copy = new KeyboardEvent('keydown', {
    ...{ key, code, location, metaKey, ctrlKey, altKey, shiftKey, repeat },
    bubbles: true,
    cancelable: true
  })
  const taken = !frame.dispatchEvent(copy)
  const turnsPage = !taken && key === ' ' && !(metaKey || ctrlKey || altKey) && !isWithin(event, PRESSED_BY_SPACE)
  if (taken || turnsPage) event.preventDefault()
  if (turnsPage) turnPage(frame, shiftKey ? -1 : 1)
}

function staysInMail(event: KeyboardEvent): boolean {
  return isWithin(event, EDITABLE) || ((event.metaKey || event.ctrlKey) && EDIT_KEYS.has(event.key.toLowerCase()))
}

function isWithin({ target }: KeyboardEvent, selector: string): boolean {
  const node = target as Node | null
  return node?.nodeType === Node.ELEMENT_NODE && (node as Element).closest(selector) !== null
}

/** The browser does it for the other keys; with the space bar it looks no further than the mail, which has no room. */
function turnPage(frame: HTMLIFrameElement, direction: 1 | -1): void {
  const reader = frame.closest('[data-reader-scroll]')
  reader?.scrollBy({ top: direction * PAGE_SHARE * reader.clientHeight, behavior: 'smooth' })
}
