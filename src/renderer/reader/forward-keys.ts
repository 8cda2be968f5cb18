/** With the command or control key held, these edit or search the text they are pressed in. */
const EDIT_KEYS = new Set(['a', 'c', 'x', 'v', 'f', 'g', 'z', 'y'])
const EDITABLE = 'input, textarea, select, [contenteditable]:not([contenteditable="false" i])'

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

function staysInMail({ target, key, metaKey, ctrlKey }: KeyboardEvent): boolean {
  const node = target as Node | null
  const editable = node?.nodeType === Node.ELEMENT_NODE && (node as Element).closest(EDITABLE) !== null
  return editable || ((metaKey || ctrlKey) && EDIT_KEYS.has(key.toLowerCase()))
}
