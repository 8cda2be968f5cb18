const reserved = new WeakMap<Element, Promise<void>>()

/** Stand around an open dialog. Tab ends there while all that the dialog holds is disabled. */
const FENCE = '[data-radix-focus-guard]'

/** Whether the keyboard is nowhere: it has fallen back to the page, or to the dialog around the element. */
export function isFocusLost(element: Element): boolean {
  const place = document.activeElement
  return !place || place.contains(element) || place.matches(FENCE)
}

/**
 * For a panel that gives the keyboard back to its button. This comes a while after it has closed: by then the user may
 * be typing elsewhere, such as in the draft that was opened from it.
 */
export function keepFocusTaken(event: Event): void {
  if (!isFocusLost(document.body)) event.preventDefault()
}

/**
 * Keeps the keyboard's place at a control that is disabled for a while: on a neighbour, an impatient second Enter
 * would press that. The answer gives it the focus back, unless the user has gone elsewhere.
 */
export function reserveFocus(element: HTMLElement): () => void {
  const { promise, resolve } = Promise.withResolvers<void>()
  reserved.set(element, promise)
  return () => {
    reserved.delete(element)
    if (isFocusLost(element)) element.focus()
    resolve()
  }
}

/** The end of the time for which this control keeps the keyboard's place, if it does. */
export function focusReservation(element: Element): Promise<void> | undefined {
  return element.isConnected ? reserved.get(element) : undefined
}
