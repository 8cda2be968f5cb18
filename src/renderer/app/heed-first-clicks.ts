const CONTROLS = 'button, a, input, select, [role="button"], [role="menuitem"], [role="option"]'

/**
 * Many people double-click everything. What the first click has put under the pointer must not take the second one:
 * it would press what nobody has seen yet, such as "Send" on the next draft.
 */
export function heedFirstClicks(): () => void {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  let clicked: Element | null = null
  const onClick = (event: MouseEvent) => {
    const control = event.target instanceof Element ? event.target.closest(CONTROLS) : null
    if (event.detail < 2) clicked = control
    else if (control && control !== clicked) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
  }
  window.addEventListener('click', onClick, options)
  return () => listening.abort()
}
