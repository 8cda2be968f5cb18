/** Whether keys go into a text. */
export function isTyping(target: EventTarget | null = document.activeElement): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'))
}
