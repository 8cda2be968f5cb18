import type { KeyboardEvent } from 'react'

const STEPS = new Map([
  ['ArrowLeft', -1],
  ['ArrowRight', 1]
])

/** Takes the focus along a row of buttons; listens on the element around them. */
export function stepWithArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS.get(event.key)
  if (step === undefined || event.metaKey || event.ctrlKey || event.altKey) return
  const buttons = Array.from(event.currentTarget.querySelectorAll<HTMLElement>('button:enabled'))
  const position = event.target instanceof HTMLElement ? buttons.indexOf(event.target) : -1
  if (position === -1) return
  event.preventDefault()
  buttons[position + step]?.focus()
}
