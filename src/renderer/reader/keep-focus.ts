import { flushSync } from 'react-dom'

/**
 * Changes an entry of a list and hands its focus to what then stands in it, or in its place, so that someone at the
 * keyboard goes on from there.
 */
export function keepFocus(list: Element | null, index: number, change: () => void): void {
  const before = list?.children[index]
  const hadFocus = before?.contains(document.activeElement) ?? false
  flushSync(change)
  const entry = before?.isConnected ? before : (list?.children[index] ?? list?.lastElementChild)
  const button = entry?.matches('button') ? entry : entry?.querySelector('button')
  if (hadFocus && button instanceof HTMLElement) button.focus({ preventScroll: true })
}
