import type { MessageRow } from '../store/message-row.ts'

export type MeetingMail = Pick<MessageRow, 'id' | 'accountId' | 'date' | 'calendar'>

/** Whether a mail changes or cancels the meeting as another one tells of it. */
export function isLaterNews({ accountId, date, calendar }: MeetingMail, than: MeetingMail): boolean {
  const known = than.calendar
  if (!calendar || !known?.uid || calendar.uid !== known.uid || calendar.recurrenceId !== known.recurrenceId)
    return false
  // Guests' answers have the meeting's id, too.
  if (accountId !== than.accountId || !['REQUEST', 'CANCEL'].includes(calendar.method)) return false
  return hasLastWord({ sequence: calendar.sequence, date }, { sequence: known.sequence, date: than.date })
}

interface Revision {
  readonly sequence: number
  readonly date: number
}

/** Of two mails about a meeting the higher revision holds, or else the later mail. */
export function hasLastWord(mail: Revision, over: Revision): boolean {
  return mail.sequence > over.sequence || (mail.sequence === over.sequence && mail.date > over.date)
}
