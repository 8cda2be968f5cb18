import { type MailAddress, sameEmail } from '../email-address.ts'
import { lookup } from '../lookup.ts'
import type { CalendarInvite, InviteStatus } from '../mail-message.ts'
import { cutText } from '../text.ts'
import { addLocalDays, type CalendarDate, DAY_MS, formatUtcTime, parseDate, parseDuration } from './calendar-dates.ts'
import { type ContentLine, parseContentLine, UNTITLED, unescapeText, unfold } from './calendar-lines.ts'
import { findMeetingUrl } from './meeting-links.ts'

const MAX_ICS_CHARS = 256 * 1024
const DEFAULT_METHOD = 'REQUEST'

/** What is longer is cut: the answer to an invitation carries its words back. */
export const MAX_TITLE_CHARS = 1000
export const MAX_LOCATION_CHARS = 5000

/** The last moment that a date can hold. */
const MAX_EPOCH = 8.64e15

const PARTSTAT_TO_STATUS: Readonly<Record<string, InviteStatus>> = {
  ACCEPTED: 'accepted',
  TENTATIVE: 'tentative',
  DECLINED: 'declined'
}

interface CalendarProperties {
  readonly calendar: readonly ContentLine[]
  readonly event: readonly ContentLine[]
}

/** The first event of a calendar as an invitation to the user, whose own address is `ownEmail`. */
export function parseIcs(text: string, ownEmail?: string): CalendarInvite | undefined {
  if (text.length > MAX_ICS_CHARS) return undefined
  const properties = collectProperties(text)
  if (!properties) return undefined
  const { calendar, event } = properties
  const first = (name: string) => event.find((line) => line.name === name)
  const textOf = (name: string) => unescapeText(first(name)?.value ?? '').trim()

  const start = parseDate(first('DTSTART'))
  if (!start) return undefined
  const location = cutText(textOf('LOCATION'), MAX_LOCATION_CHARS)
  const description = textOf('DESCRIPTION')
  const organizer = parseAddress(first('ORGANIZER'))
  const meetingUrl = findMeetingUrl(event, location, description)
  const recurrenceId = parseRecurrenceId(first('RECURRENCE-ID'))
  return {
    uid: first('UID')?.value.trim() ?? '',
    title: cutText(textOf('SUMMARY'), MAX_TITLE_CHARS) || UNTITLED,
    start: start.epoch,
    end: parseDate(first('DTEND'))?.epoch ?? endAfter(start, first('DURATION')),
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
  if (ownEmail.trim() === '') return 'needs-action'
  const own = event.find((line) => line.name === 'ATTENDEE' && sameEmail(parseAddress(line)?.email ?? '', ownEmail))
  return lookup(PARTSTAT_TO_STATUS, own?.params.get('PARTSTAT')?.toUpperCase() ?? '') ?? 'needs-action'
}

/** The lines of the calendar itself and of its first event, without those of the parts inside them. */
function collectProperties(text: string): CalendarProperties | undefined {
  const calendar: ContentLine[] = []
  const event: ContentLine[] = []
  const open: string[] = []
  let found = false
  for (const line of unfold(text)) {
    const property = parseContentLine(line)
    if (!property) continue
    if (property.name === 'BEGIN') {
      const component = property.value.trim().toUpperCase()
      if (component === 'VEVENT') {
        if (found) break
        found = true
      }
      open.push(component)
    } else if (property.name === 'END') {
      if (open.pop() === 'VEVENT') break
    } else if (open.at(-1) === 'VCALENDAR') calendar.push(property)
    else if (open.at(-1) === 'VEVENT') event.push(property)
  }
  return found ? { calendar, event } : undefined
}

function endAfter({ epoch, allDay }: CalendarDate, line: ContentLine | undefined): number {
  const duration = parseDuration(line?.value) ?? (allDay ? DAY_MS : 0)
  const end = allDay && duration % DAY_MS === 0 ? addLocalDays(epoch, duration / DAY_MS) : epoch + duration
  return Math.abs(end) <= MAX_EPOCH ? end : epoch
}

function parseAddress(line: ContentLine | undefined): MailAddress | undefined {
  const email = line?.value
    .trim()
    .replace(/^mailto:/i, '')
    .trim()
  if (!email?.includes('@')) return undefined
  const name = line?.params.get('CN')
  return { ...(name && { name }), email }
}

function parseSequence(line: ContentLine | undefined): number {
  const sequence = Number.parseInt(line?.value ?? '', 10)
  return Number.isSafeInteger(sequence) && sequence >= 0 ? sequence : 0
}

/** In a form that holds without the invitation's time zones: the date itself, or the time in UTC. */
function parseRecurrenceId(line: ContentLine | undefined): string | undefined {
  const date = parseDate(line)
  if (!line || !date) return undefined
  return date.allDay ? line.value.trim().slice(0, 8) : formatUtcTime(date.epoch)
}
