import type { CalendarEvent } from './calendar-feed.ts'
import { expandRule, MAX_OCCURRENCES } from './expand-rule.ts'

/** The wall-clock times from `from` to `to` at which the event begins. */
export function eventStarts(event: CalendarEvent, from: number, to: number, limit = MAX_OCCURRENCES): number[] {
  const { rule, start, rdates = [], exdates } = event
  const isWithin = (wall: number) => from <= wall && wall <= to
  const own = rule ? expandRule(rule, start, from, to, limit) : [start].filter(isWithin)
  const starts = uniqueAscending([...own, ...rdates.filter(isWithin)]).slice(0, limit)
  if (!exdates || starts.length === 0) return starts
  const excluded = new Set(exdates.map(minuteOf))
  return starts.filter((wall) => !excluded.has(minuteOf(wall)))
}

/** No occurrence begins later; infinite for an event that repeats for ever. */
export function lastStart({ start, rule, rdates }: CalendarEvent): number {
  return Math.max(start, rdates?.at(-1) ?? start, rule ? (rule.until ?? Infinity) : start)
}

/** Excluded dates are matched by the minute: not every program writes the seconds of the start into them. */
export function minuteOf(wall: number): number {
  return Math.round(wall / 60_000)
}

export function uniqueAscending(times: readonly number[]): number[] {
  return [...new Set(times)].sort((a, b) => a - b)
}
