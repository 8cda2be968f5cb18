/*
 * Reads the first event of a calendar text into a `CalendarInvite`. One pass over the unfolded
 * lines sorts them into calendar, event and time zones, and dates are resolved only after it, when
 * all zones are known. There is no invitation if the text is too long, has no event or gives no
 * readable start. Other properties that are missing or unreadable get a default or are left out.
 */
import { type MailAddress, sameEmail } from '../email-address.ts'
import { lookup } from '../lookup.ts'
import type { CalendarInvite, InviteStatus } from '../mail-message.ts'
import { cutText } from '../text.ts'
import {
  addLocalDays,
  type CalendarDate,
  formatUtcTime,
  parseDate,
  parseDuration,
  type ZoneResolver
} from './calendar-dates.ts'
import { type ContentLine, parseContentLine, UNTITLED, unescapeText, unfold } from './calendar-lines.ts'
import { DAY_MS } from './day-numbers.ts'
import { findMeetingUrl } from './meeting-links.ts'
import { ZoneCollector, type ZoneDefinition } from './zone-definitions.ts'
import { zoneResolver } from './zone-resolver.ts'

const MAX_ICS_CHARS = 256 * 1024
const DEFAULT_METHOD = 'REQUEST'

/** What is longer is cut: the answer to an invitation carries its words back. */
export const MAX_TITLE_CHARS = 1000
export const MAX_LOCATION_CHARS = 5000

/** The last moment that a date can hold. */
const MAX_EPOCH = 8.64e15

/**
 * Any other answer, or none, counts as `needs-action`.
 */
const PARTSTAT_TO_STATUS: Readonly<Record<string, InviteStatus>> = {
  ACCEPTED: 'accepted',
  TENTATIVE: 'tentative',
  DECLINED: 'declined'
}

interface CalendarProperties {
  readonly calendar: readonly ContentLine[]
  readonly event: readonly ContentLine[]
  readonly zones: ReadonlyMap<string, ZoneDefinition>
}

/** The first event of a calendar as an invitation to the user, whose own address is `ownEmail`. */
export function parseIcs(text: string, ownEmail?: string): CalendarInvite | undefined {
  // Checked before any parsing, so the size of the text bounds all the work below.
  if (text.length > MAX_ICS_CHARS) return undefined
  const properties = collectProperties(text)
  if (!properties) return undefined
  const { calendar, event, zones } = properties
  const resolveZone = zoneResolver(zones)
  // Where a property is repeated, its first line counts.
  const first = (name: string) => event.find((line) => line.name === name)
  const textOf = (name: string) => unescapeText(first(name)?.value ?? '').trim()

  const start = parseDate(first('DTSTART'), resolveZone)
  if (!start) return undefined
  const location = cutText(textOf('LOCATION'), MAX_LOCATION_CHARS)
  // Has no limit of its own, unlike title and location; only the limit on the whole text bounds
  // it.
  const description = textOf('DESCRIPTION')
  const organizer = parseAddress(first('ORGANIZER'))
  const meetingUrl = findMeetingUrl(event, location, description)
  const recurrenceId = parseRecurrenceId(first('RECURRENCE-ID'), resolveZone)
  return {
    uid: first('UID')?.value.trim() ?? '',
    title: cutText(textOf('SUMMARY'), MAX_TITLE_CHARS) || UNTITLED,
    start: start.epoch,
    end: parseDate(first('DTEND'), resolveZone)?.epoch ?? endAfter(start, first('DURATION')),
    allDay: start.allDay,
    ...(location && { location }),
    ...(description && { description }),
    ...(organizer && { organizer }),
    ...(meetingUrl && { meetingUrl }),
    method:
      calendar
        .find(({ name }) => name === 'METHOD')
        ?.value.trim()
        .toUpperCase() || DEFAULT_METHOD,
    sequence: parseSequence(first('SEQUENCE')),
    status: attendeeStatus(event, ownEmail),
    ...(recurrenceId && { recurrenceId })
  }
}

/** What the user has answered so far, as the invitation tells it. */
export function attendeeStatus(event: readonly ContentLine[], ownEmail = ''): InviteStatus {
  // An attendee line without a readable address is compared as an empty string, so an empty own
  // address must not get that far.
  if (ownEmail.trim() === '') return 'needs-action'
  const own = event.find((line) => line.name === 'ATTENDEE' && sameEmail(parseAddress(line)?.email ?? '', ownEmail))
  return lookup(PARTSTAT_TO_STATUS, own?.params.get('PARTSTAT')?.toUpperCase() ?? '') ?? 'needs-action'
}

/**
 * The lines of the calendar itself and of its first event, without those of the parts inside them, and the
 * time zones, which may stand behind the event.
 */
function collectProperties(text: string): CalendarProperties | undefined {
  const calendar: ContentLine[] = []
  const event: ContentLine[] = []
  const zones = new ZoneCollector()
  // The components that are open at this point, innermost last; a property belongs to the last
  // one.
  const open: string[] = []
  let firstEvent: 'ahead' | 'reached' | 'behind' = 'ahead'
  for (const line of unfold(text)) {
    const property = parseContentLine(line)
    if (!property) continue
    // Taken before BEGIN or END changes the stack, so at an END it still names the component being
    // closed.
    const inside = open.at(-1)
    if (property.name === 'BEGIN') {
      const component = property.value.trim().toUpperCase()
      // Moves from `ahead` to `reached` at the first event and to `behind` at its end or at
      // another BEGIN:VEVENT. It never goes back, so later events add nothing.
      if (component === 'VEVENT') firstEvent = firstEvent === 'ahead' ? 'reached' : 'behind'
      zones.begin(component)
      open.push(component)
    } else if (property.name === 'END') {
      open.pop()
      if (inside === 'VEVENT') firstEvent = 'behind'
      if (inside === 'VTIMEZONE') zones.end()
    } else if (inside === 'VCALENDAR' || inside === 'VEVENT') {
      // Once the first event is over, lines of the calendar itself are skipped as well, so a
      // METHOD counts only if it stands before the end of that event.
      if (firstEvent !== 'behind') (inside === 'VEVENT' ? event : calendar).push(property)
    } else zones.add(inside, property)
  }
  // A text that breaks off inside the event still gives the lines read so far.
  return firstEvent === 'ahead' ? undefined : { calendar, event, zones: zones.definitions }
}

function endAfter({ epoch, allDay }: CalendarDate, line: ContentLine | undefined): number {
  // Without a readable duration a whole-day event lasts one day and a timed one no time.
  const duration = parseDuration(line?.value) ?? (allDay ? DAY_MS : 0)
  // Whole days are counted on the calendar: one day from midnight on 30 March 2025 in Berlin is 23
  // hours, and adding 24 would end at 01:00.
  const end = allDay && duration % DAY_MS === 0 ? addLocalDays(epoch, duration / DAY_MS) : epoch + duration
  // Infinity and dates out of range fail this test, and so does NaN, which compares as false; the
  // event then ends where it starts.
  return Math.abs(end) <= MAX_EPOCH ? end : epoch
}

function parseAddress(line: ContentLine | undefined): MailAddress | undefined {
  const email = line?.value
    .trim()
    .replace(/^mailto:/i, '')
    .trim()
  // An organizer or attendee given by something other than a mail address counts as absent.
  if (!email?.includes('@')) return undefined
  const name = line?.params.get('CN')
  return { ...(name && { name }), email }
}

function parseSequence(line: ContentLine | undefined): number {
  // `parseInt` reads leading digits, so `3x` gives 3; negative, huge or unreadable numbers become
  // 0.
  const sequence = Number.parseInt(line?.value ?? '', 10)
  return Number.isSafeInteger(sequence) && sequence >= 0 ? sequence : 0
}

/** In a form that holds without the invitation's time zones: the date itself, or the time in UTC. */
function parseRecurrenceId(line: ContentLine | undefined, resolveZone: ZoneResolver): string | undefined {
  // With VALUE=DATE the text may still carry a time, so only its first eight characters are kept:
  // `20250701T090000` becomes `20250701`.
  const date = parseDate(line, resolveZone)
  if (!line || !date) return undefined
  return date.allDay ? line.value.trim().slice(0, 8) : formatUtcTime(date.epoch)
}
