import { addDays, addHours, nextMonday, set } from 'date-fns'

export interface SnoozeOption {
  readonly label: string
  readonly at: number
}

const MORNING = { hours: 8, minutes: 0, seconds: 0, milliseconds: 0 }

export function snoozeOptions(now: number): readonly SnoozeOption[] {
  return [
    { label: 'Later today', at: addHours(now, 3).getTime() },
    { label: 'Tomorrow morning', at: set(addDays(now, 1), MORNING).getTime() },
    { label: 'Next week', at: set(nextMonday(now), MORNING).getTime() }
  ]
}
