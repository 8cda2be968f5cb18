/*
 * Turns the content lines of one VEVENT into a `CalendarEvent`, together with what ranks it among
 * others of its UID. The start is read first, because it fixes the event's clock; the rule, the
 * added and excluded dates and the length are then worked out on that clock. The work runs as a
 * generator that pauses between dates, so a caller has to drive it to its end to get the event.
 */
import { htmlToText } from '../html-to-text.ts'
import { cutText } from '../text.ts'
import { parseDuration, parseTime, type TimeValue, type ZoneResolver } from './calendar-dates.ts'
import type { CalendarEvent } from './calendar-feed.ts'
import { type ContentLine, oneLineText, UNTITLED, unescapeText } from './calendar-lines.ts'
import { DAY_MS } from './day-numbers.ts'
import { type EventClock, inEventZone, zoneOfValue } from './event-clock.ts'
import { uniqueAscending } from './event-starts.ts'
import type { PeriodBudget } from './expand-rule.ts'
import { findMeetingUrl } from './meeting-links.ts'
import { parseRule } from './parse-rule.ts'
import type { Steps } from './steps.ts'
import { wallToEpoch } from './time-zones.ts'

const MAX_UID_CHARS = 512
const MAX_TITLE_CHARS = 500
const MAX_LOCATION_CHARS = 500
const MAX_DESCRIPTION_CHARS = 5000
const MAX_DATES = 1000
const MAX_DURATION_MS = 732 * DAY_MS

const HTML_TAG = /<\/?(?:a|b|br|div|em|i|li|ol|p|span|strong|u|ul)\b/i

/** One VEVENT, with what is needed to settle it against the others of its UID. */
export interface BuiltEvent {
  readonly event: CalendarEvent
  readonly cancelled: boolean
  readonly sequence: number
  /** The occurrence that it stands in for. */
  readonly replaces?: TimeValue
}

/** Nothing for an event without a readable start. `index` is its place in the feed. */
export function* buildEvent(
  lines: readonly ContentLine[],
  index: number,
  resolveZone: ZoneResolver,
  budget: PeriodBudget
): Steps<BuiltEvent | undefined> {
  // A Map keeps the last entry for a key, so the lines go in backwards to let the first line of
  // each name win.
  const first = new Map(lines.toReversed().map((line) => [line.name, line]))
  const start = timeOf(first.get('DTSTART'))
  if (!start) return undefined
  const zone = zoneOfValue(start, resolveZone)
  // Without a zone the key is left out, which marks times that follow the user's own clock.
  const clock: EventClock = { start: start.wall, allDay: start.allDay, ...(zone && { zone }) }

  const location = oneLineText(first.get('LOCATION'), MAX_LOCATION_CHARS)
  const written = unescapeText(first.get('DESCRIPTION')?.value ?? '')
  const description = cutText(readableText(written), MAX_DESCRIPTION_CHARS).trim()
  // In HTML the link stands behind words such as "Click here to join", which is all that remains in readable text.
  const meetingUrl = findMeetingUrl(lines, location, written.replaceAll('&amp;', '&'))
  const replaces = timeOf(first.get('RECURRENCE-ID'))
  // An event that stands in for a single occurrence must not repeat, so its rule is ignored.
  const ruleLine = replaces ? undefined : first.get('RRULE')
  const rule = ruleLine && (yield* parseRule(ruleLine.value, clock, resolveZone, budget))
  const rdates = uniqueAscending(yield* timeValues(lines, 'RDATE', clock, resolveZone))
  const exdates = yield* timeValues(lines, 'EXDATE', clock, resolveZone)

  return {
    event: {
      uid: cutText(first.get('UID')?.value.trim() ?? '', MAX_UID_CHARS) || `pelliwick-no-uid-${index}`,
      title: oneLineText(first.get('SUMMARY'), MAX_TITLE_CHARS) || UNTITLED,
      ...(location && { location }),
      ...(description && { description }),
      ...(meetingUrl && { meetingUrl }),
      ...clock,
      duration: eventDuration(timeOf(first.get('DTEND')), first.get('DURATION'), clock, resolveZone),
      ...(rule && { rule }),
      ...(rdates.length > 0 && { rdates }),
      ...(exdates.length > 0 && { exdates })
    },
    cancelled: first.get('STATUS')?.value.trim().toUpperCase() === 'CANCELLED',
    sequence: Number.parseInt(first.get('SEQUENCE')?.value ?? '', 10) || 0,
    ...(replaces && { replaces })
  }
}

/**
 * A missing line and an unreadable one both give undefined, so callers treat a broken date as if
 * it weren't there.
 */
function timeOf(line: ContentLine | undefined): TimeValue | undefined {
  return line && parseTime(line.value, line.params)
}

/** Google writes descriptions in HTML without saying so. */
function readableText(text: string): string {
  return (HTML_TAG.test(text) ? htmlToText(text) : text).replace(/\n{3,}/g, '\n\n').trim()
}

/** The times in all lines of that name, on the event's clock. Of a period, its start counts. */
function* timeValues(
  lines: readonly ContentLine[],
  name: string,
  clock: EventClock,
  resolveZone: ZoneResolver
): Steps<number[]> {
  const times: number[] = []
  for (const line of lines) {
    if (line.name !== name) continue
    for (const piece of line.value.split(',')) {
      const value = parseTime(piece.split('/', 1)[0] ?? '', line.params)
      // `push` returns the new length, so reading stops with the 1000th readable date, counted
      // over all lines of that name.
      if (value && times.push(inEventZone(value, clock, resolveZone)) === MAX_DATES) return times
      // Pauses after unreadable pieces too, so a long list of them can't hold up the caller.
      yield
    }
  }
  return times
}

function eventDuration(
  end: TimeValue | undefined,
  durationLine: ContentLine | undefined,
  clock: EventClock,
  resolveZone: ZoneResolver
): number {
  // A readable DTEND wins over DURATION; if neither can be read, the length is 0.
  const length = end ? lengthUntil(end, clock, resolveZone) : parseDuration(durationLine?.value) || 0
  // Whole-day events last full days and at least one: 25 hours become 2 days, and a missing or
  // negative length becomes 1. A timed event that ends before it starts gets length 0.
  const rounded = clock.allDay ? Math.max(1, Math.ceil(length / DAY_MS)) * DAY_MS : Math.max(0, length)
  return Math.min(rounded, MAX_DURATION_MS)
}

function lengthUntil(end: TimeValue, clock: EventClock, resolveZone: ZoneResolver): number {
  const zone = zoneOfValue(end, resolveZone)
  // On one shared clock the difference of the wall times is the length. Across two zones it would
  // mislead: from 09:00 in Berlin to 09:00 in New York in July the wall times are equal, yet 6
  // hours pass, so both ends are first turned into moments.
  if (clock.allDay || end.allDay || zone === clock.zone) return end.wall - clock.start
  return wallToEpoch(end.wall, zone) - wallToEpoch(clock.start, clock.zone)
}
