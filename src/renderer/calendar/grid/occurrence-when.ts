/*
 * Words an occurrence's time by its length: whole days, a moment, hours within one day, or two
 * full dates. `EventDetails` splits the result at " · ", so that separator may appear once at
 * most.
 */
import { format, isSameDay, isSameMonth } from 'date-fns'
import { addLocalDays } from '../../../shared/calendar/calendar-dates.ts'
import { clockTime } from '../calendar-days.ts'
import type { CalendarOccurrence } from '../occurrences.ts'

const DAY = 'EEEE, MMMM d'
const DAY_AND_TIME = 'EEE, MMM d, HH:mm'

/** When it takes place, in one line. */
export function occurrenceWhen({ event, start, end }: CalendarOccurrence): string {
  // The end is exclusive: an all-day event from August 21 to midnight of August 22 has August 21
  // as its last day.
  if (event.allDay) return `${wholeDays(start, addLocalDays(end, -1))} · All day`
  if (end === start) return `${format(start, DAY)} · ${clockTime(start)}`
  // Ending at the next midnight, it still reads as one day, up to 24:00.
  const untilMidnight = end === addLocalDays(start, 1)
  return untilMidnight || isSameDay(start, end)
    ? `${format(start, DAY)} · ${clockTime(start)} – ${untilMidnight ? '24:00' : clockTime(end)}`
    : `${format(start, DAY_AND_TIME)} – ${format(end, DAY_AND_TIME)}`
}

function wholeDays(first: number, last: number): string {
  if (last <= first) return format(first, DAY)
  return `${format(first, 'MMMM d')} – ${format(last, isSameMonth(first, last) ? 'd' : 'MMMM d')}`
}
