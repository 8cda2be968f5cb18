/**
 * Marks the frame while the Tab key has put the focus on it: browsers draw a ring around links in a mail, but
 * none around the mail as a whole.
 */
export function markFrameFocus(frame: HTMLIFrameElement, document: Document, signal: AbortSignal): void {
  let tabbing = false
  const onKeyDown = ({ key }: KeyboardEvent) => {
    tabbing = key === 'Tab'
    // The focus moves before anything else happens.
    setTimeout(() => {
      tabbing = false
    })
  }
  window.addEventListener('keydown', onKeyDown, { capture: true, signal })
  const inside = document.defaultView
  inside?.addEventListener('focus', () => frame.toggleAttribute('data-tabbed', tabbing), { signal })
  const unmark = () => frame.removeAttribute('data-tabbed')
  inside?.addEventListener('blur', unmark, { signal })
  document.addEventListener('focusin', unmark, { signal })
}
