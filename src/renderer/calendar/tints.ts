/*
 * Picks the colour that stands for a to-do and turns a colour name into an inline style holding
 * the custom property --tint.
 */
import type { CSSProperties } from 'react'
import type { CalendarColor } from '../../shared/calendar/subscriptions.ts'
import { LABEL_TONES } from '../kit/label-colors.ts'
import type { Todo } from '../store/todo.ts'

export type Tint = CalendarColor | 'cyan'

const CYAN = '#25b3d9'
const PRIORITY_TINTS: Readonly<Record<Todo['priority'], Tint>> = { high: 'orange', medium: 'blue', low: 'cyan' }

export function todoTint({ done, suggestedDone, priority }: Todo): Tint {
  // State outranks priority: a done to-do of high priority is green, not orange, and one suggested
  // as done is purple.
  if (done) return 'green'
  return suggestedDone ? 'purple' : PRIORITY_TINTS[priority]
}

/** Gives an element the colours `tint`, `tint-soft` and `tint-ink`, which suit either theme. */
export function tintStyle(tint: Tint): CSSProperties {
  return { '--tint': tint === 'cyan' ? CYAN : LABEL_TONES[tint].stroke } as CSSProperties
}
