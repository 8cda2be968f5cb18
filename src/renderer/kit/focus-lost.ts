/** Whether the keyboard is nowhere: it has fallen back to the page, or to the dialog around the element. */
export function isFocusLost(element: Element): boolean {
  return document.activeElement?.contains(element) ?? true
}
