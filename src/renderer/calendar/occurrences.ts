import type { CalendarEvent } from '../../shared/calendar/calendar-feed.ts'
import { DAY_MS } from '../../shared/calendar/day-numbers.ts'
import { eventStarts, lastStart } from '../../shared/calendar/event-starts.ts'
import type { Calendar } from '../../shared/calendar/subscriptions.ts'
import { epochToWall, wallToEpoch } from '../../shared/calendar/time-zones.ts'
import { plainLetters } from '../mailbox/lookup/plain-letters.ts'

const MAX_SHOWN_OCCURRENCES = 5000

/** One instance of an event, at the moments when it begins and ends. */
export interface CalendarOccurrence {
  readonly key: string
  readonly calendar: Calendar
  readonly event: CalendarEvent
  readonly start: number
  readonly end: number
  readonly allDayRow: boolean
}

/** What takes place from `from` until before `to`. Where there is too much, the first calendars are complete. */
export function occurrencesOfCalendars(
  calendars: readonly Calendar[],
  eventsOf: (calendarId: string) => readonly CalendarEvent[] | undefined,
  from: number,
  to: number,
  limit = MAX_SHOWN_OCCURRENCES
): CalendarOccurrence[] {
  const found: CalendarOccurrence[] = []
  for (const calendar of calendars) {
    found.push(...calendarOccurrences(calendar, eventsOf(calendar.id) ?? [], from, to, limit - found.length))
  }
  return found.sort(byStart)
}

export function calendarOccurrences(
  calendar: Calendar,
  events: readonly CalendarEvent[],
  from: number,
  to: number,
  limit = MAX_SHOWN_OCCURRENCES
): CalendarOccurrence[] {
  const windowIn = wallWindows(from, to)
  const found: CalendarOccurrence[] = []
  for (const event of events) {
    if (found.length >= limit) break
    const { wallFrom, wallTo } = windowIn(event.zone)
    const earliest = wallFrom - event.duration
    if (Math.min(event.start, event.rdates?.[0] ?? Infinity) > wallTo || lastStart(event) < earliest) continue
    for (const wall of eventStarts(event, earliest, wallTo)) {
      const occurrence = occurrenceAt(calendar, event, wall)
      if (overlaps(occurrence, from, to) && found.length < limit) found.push(occurrence)
    }
  }
  return found.sort(byStart)
}

/** What has no length belongs where it begins. */
export function overlaps({ start, end }: CalendarOccurrence, from: number, to: number): boolean {
  return start < to && (end > from || (end === start && start >= from))
}

/** `query` is in plain letters. */
export function eventMatches({ title, location }: CalendarEvent, query: string): boolean {
  return plainLetters(`${title}\n${location ?? ''}`).includes(query)
}

function occurrenceAt(calendar: Calendar, event: CalendarEvent, wall: number): CalendarOccurrence {
  const start = wallToEpoch(wall, event.zone)
  // By the wall clock: a night shift ends at six, also when the clocks change during it.
  const end = Math.max(start, wallToEpoch(wall + event.duration, event.zone))
  return {
    key: [calendar.id, event.uid, event.recurrenceId, wall].join('|'),
    calendar,
    event,
    start,
    end,
    allDayRow: event.allDay || event.duration >= DAY_MS || end - start >= DAY_MS
  }
}

/** The range on the clocks of each zone, with a day to spare at either end for the clock changes in between. */
function wallWindows(from: number, to: number) {
  const windows = new Map<string | undefined, { readonly wallFrom: number; readonly wallTo: number }>()
  return (zone: string | undefined) => {
    let found = windows.get(zone)
    if (!found) {
      found = { wallFrom: epochToWall(from, zone) - DAY_MS, wallTo: epochToWall(to, zone) + DAY_MS }
      windows.set(zone, found)
    }
    return found
  }
}

function byStart(a: CalendarOccurrence, b: CalendarOccurrence): number {
  return a.start - b.start || b.end - a.end || a.key.localeCompare(b.key)
}
