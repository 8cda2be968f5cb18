import type { StructuredHeader } from 'mailparser'
import { parseIcs } from '../../../shared/calendar/calendar-invite.ts'
import type { CalendarInvite } from '../../../shared/mail-message.ts'
import type { ParsedAttachment, ParsedMessage } from './parse-source.ts'

const CALENDAR_TYPES: readonly string[] = ['text/calendar', 'application/ics']
const MAX_CALENDAR_BYTES = 256 * 1024

export function isCalendarPart({ contentType, filename = '' }: ParsedAttachment): boolean {
  return CALENDAR_TYPES.includes(contentType.toLowerCase()) || filename.trim().toLowerCase().endsWith('.ics')
}

/** The first invitation among the message's calendars. Those sent as such come before attached files. */
export function findInvite({ attachments }: ParsedMessage, selfEmail: string): CalendarInvite | undefined {
  const calendars = attachments.filter(isCalendarPart)
  const isProper = ({ contentType }: ParsedAttachment) => contentType.toLowerCase() === CALENDAR_TYPES[0]
  for (const part of [...calendars.filter(isProper), ...calendars.filter((part) => !isProper(part))]) {
    const size = part.content.byteLength
    if (size > MAX_CALENDAR_BYTES) {
      console.warn(`[mail] ignoring a ${size}-byte calendar part: larger than the 256 KB limit`)
      continue
    }
    const invite = parseIcs(decode(part), selfEmail)
    if (invite) return invite
  }
  return undefined
}

/** Calendars are in UTF-8 unless they say otherwise, or say something that nobody knows. */
function decode({ content, headers }: ParsedAttachment): string {
  // What a header parses into depends on its name, which the parser's types can't tell.
  const type = headers.get('content-type') as StructuredHeader | undefined
  try {
    return new TextDecoder(type?.params.charset).decode(content)
  } catch {
    return new TextDecoder().decode(content)
  }
}
