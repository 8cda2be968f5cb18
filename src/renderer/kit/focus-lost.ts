let parkedAt: Element | null = null

/**
 * Whether the keyboard is nowhere that the user has put it: it has fallen back to the page or to the dialog around
 * the element, or it is only parked.
 */
export function isFocusLost(element: Element): boolean {
  const { activeElement } = document
  return activeElement === parkedAt || (activeElement?.contains(element) ?? true)
}

/** Gives the keyboard a place until the user takes it from there, or the control that lost it can have it back. */
export function parkFocus(element: HTMLElement): void {
  element.focus()
  parkedAt = element
  const leave = () => {
    if (parkedAt === element) parkedAt = null
  }
  for (const type of ['blur', 'input']) element.addEventListener(type, leave, { once: true })
}
