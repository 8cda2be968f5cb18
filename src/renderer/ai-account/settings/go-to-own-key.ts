import { useUi } from '../../state/ui.ts'

let wanted = false

/** The key's place lies far down the Subscription page, below all plans. Who asks for it is taken there. */
export function goToOwnKey(): void {
  wanted = true
  useUi.getState().openSettings('subscription')
}

/** The `ref` of the button that adds a key. */
export function revealIfWanted(button: HTMLButtonElement | null): void {
  if (!button || !wanted) return
  wanted = false
  // The dialog first puts the keyboard and its scroll position at its own start.
  requestAnimationFrame(() => {
    button.focus({ preventScroll: true })
    button.scrollIntoView({ block: 'center' })
  })
}
