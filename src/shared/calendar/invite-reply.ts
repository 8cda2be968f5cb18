/*
 * Writes the iCalendar text that answers an invitation. The lines are first put together whole,
 * each value cleaned or escaped for the place where it stands, and only then folded and joined.
 * Folding comes last because names, addresses and titles decide how long a line gets.
 */
import type { MailAddress } from '../email-address.ts'
import type { CalendarInvite, InviteStatus } from '../mail-message.ts'
import { formatLocalDate, formatUtcTime } from './calendar-dates.ts'

/** The longest line that a calendar may hold, in UTF-8 octets. */
const MAX_OCTETS = 75

/**
 * Line breaks are among them: one left in a value would end its line and begin another property.
 */
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f]/g

/** The calendar that tells the organizer how `attendee` has answered. */
export function buildIcsReply(
  invite: CalendarInvite,
  attendee: MailAddress,
  status: Exclude<InviteStatus, 'needs-action'>,
  now: number = Date.now()
): string {
  const lines = [
    'BEGIN:VCALENDAR',
    'PRODID:-//Pelliwick//EN',
    'VERSION:2.0',
    'CALSCALE:GREGORIAN',
    'METHOD:REPLY',
    'BEGIN:VEVENT',
    `UID:${withoutControls(invite.uid)}`,
    ...recurrenceLine(invite),
    `SEQUENCE:${Math.max(0, Math.trunc(invite.sequence))}`,
    `DTSTAMP:${formatUtcTime(now)}`,
    dateLine('DTSTART', invite.start, invite),
    dateLine('DTEND', invite.end, invite),
    `SUMMARY:${escapeText(invite.title)}`,
    ...(invite.organizer ? [addressLine('ORGANIZER', invite.organizer)] : []),
    addressLine(`ATTENDEE;PARTSTAT=${status.toUpperCase()}`, attendee),
    'END:VEVENT',
    'END:VCALENDAR'
  ]
  // The closing line break is added after folding, as it doesn't count towards the 75 octets.
  return lines.map((line) => `${fold(line)}\r\n`).join('')
}

/** Without it, an answer to one meeting of a series would answer them all. */
function recurrenceLine({ recurrenceId }: CalendarInvite): string[] {
  if (recurrenceId === undefined) return []
  // Eight digits, as in 20250302, are a date, which has to be declared because the property
  // otherwise holds a date with a time.
  const isDate = /^\d{8}$/.test(recurrenceId)
  return [`RECURRENCE-ID${isDate ? ';VALUE=DATE' : ''}:${withoutControls(recurrenceId)}`]
}

function dateLine(name: string, epoch: number, { allDay }: CalendarInvite): string {
  return allDay ? `${name};VALUE=DATE:${formatLocalDate(epoch)}` : `${name}:${formatUtcTime(epoch)}`
}

function addressLine(property: string, { name, email }: MailAddress): string {
  const commonName = name?.trim() ? `;CN=${parameterValue(name)}` : ''
  return `${property}${commonName}:mailto:${withoutControls(email).replace(/[\s"]/g, '')}`
}

function parameterValue(value: string): string {
  // A quoted parameter has no escape for a double quote, so quotes are dropped.
  const clean = withoutControls(value).replaceAll('"', '').trim()
  return /[;:,]/.test(clean) ? `"${clean}"` : clean
}

function escapeText(text: string): string {
  // Escaping comes before line breaks turn into \n, or that backslash would be doubled; control
  // characters go last, or the breaks would be lost unseen.
  return withoutControls(text.replace(/[\\;,]/g, '\\$&').replace(/\r?\n/g, '\\n'))
}

function withoutControls(text: string): string {
  return text.replace(CONTROL_CHARACTERS, '')
}

/** Breaks a line that is too long, never inside a character. */
function fold(line: string): string {
  let folded = ''
  let octets = 0
  for (const character of line) {
    const size = octetsOf(character)
    if (octets + size > MAX_OCTETS) {
      folded += '\r\n '
      // The space that opens a continued line is the first of its octets, which leaves 74 for
      // text.
      octets = 1
    }
    folded += character
    octets += size
  }
  return folded
}

function octetsOf(character: string): number {
  const codePoint = character.codePointAt(0) ?? 0
  if (codePoint < 0x80) return 1
  if (codePoint < 0x800) return 2
  return codePoint < 0x10000 ? 3 : 4
}
