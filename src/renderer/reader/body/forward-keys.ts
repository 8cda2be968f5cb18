/** With the command or control key held, these edit or search the text they are pressed in. */
const EDIT_KEYS = new Set(['a', 'c', 'x', 'v', 'f', 'g', 'z', 'y'])
const EDITABLE = 'input, textarea, select, [contenteditable]:not([contenteditable="false" i])'
/** The space bar presses these. */
const PRESSED_BY_SPACE = 'button, summary, audio, video'

/** Repeats a key press on the frame, so that the window's shortcuts work while a mail has the focus. */
export function forwardKeydown(frame: HTMLIFrameElement, event: KeyboardEvent): void {
  if (staysInMail(event)) return
  const { key, code, location, metaKey, ctrlKey, altKey, shiftKey, repeat } = event
  const copy = new KeyboardEvent('keydown', {
    ...{ key, code, location, metaKey, ctrlKey, altKey, shiftKey, repeat },
    bubbles: true,
    cancelable: true
  })
  if (!frame.dispatchEvent(copy)) event.preventDefault()
}

function staysInMail(event: KeyboardEvent): boolean {
  if (event.key === ' ' && isWithin(event, PRESSED_BY_SPACE)) return true
  return isWithin(event, EDITABLE) || ((event.metaKey || event.ctrlKey) && EDIT_KEYS.has(event.key.toLowerCase()))
}

function isWithin({ target }: KeyboardEvent, selector: string): boolean {
  const node = target as Node | null
  return node?.nodeType === Node.ELEMENT_NODE && (node as Element).closest(selector) !== null
}
