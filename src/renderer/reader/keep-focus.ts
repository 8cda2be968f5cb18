import { flushSync } from 'react-dom'

/**
 * Changes an entry of a list and hands its focus to what then stands in its place, so that someone at the
 * keyboard goes on from there.
 */
export function keepFocus(list: Element | null, index: number, change: () => void): void {
  const hadFocus = list?.children[index]?.contains(document.activeElement) ?? false
  flushSync(change)
  const entry = list?.children[index] ?? list?.lastElementChild
  const button = entry?.matches('button') ? entry : entry?.querySelector('button')
  if (hadFocus && button instanceof HTMLElement) button.focus({ preventScroll: true })
}
