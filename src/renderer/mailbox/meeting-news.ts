import type { MessageRow } from '../store/message-row.ts'

export type MeetingMail = Pick<MessageRow, 'id' | 'accountId' | 'date' | 'calendar'>

/** Whether a mail changes or cancels the meeting as another one tells of it. */
export function isLaterNews({ accountId, date, calendar }: MeetingMail, than: MeetingMail): boolean {
  const known = than.calendar
  if (!calendar || !known?.uid || calendar.uid !== known.uid || calendar.recurrenceId !== known.recurrenceId)
    return false
  // Guests' answers have the meeting's id, too.
  if (accountId !== than.accountId || !['REQUEST', 'CANCEL'].includes(calendar.method)) return false
  const revisions = calendar.sequence - known.sequence
  return revisions > 0 || (revisions === 0 && date > than.date)
}
