import { useCallback } from 'react'
import { useGathered } from '../mailbox/use-gathered.ts'
import { useRows } from '../mailbox/view-rows.ts'
import type { ConversationRows } from '../store/grouped-rows.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'

const INBOXES = [{ folder: INBOX }]

type MeetingMail = Pick<MessageRow, 'id' | 'accountId' | 'date' | 'calendar'>

/** The last mail in the inbox that changes or cancels the meeting of an invitation. */
export function useLaterNews(invitation: MeetingMail): MeetingMail | undefined {
  const begin = useCallback(() => {
    let latest = invitation
    return {
      add(some: readonly ConversationRows[]) {
        for (const rows of some) for (const row of rows) if (isLaterNews(row, latest)) latest = row
      },
      result: () => (latest === invitation ? undefined : latest)
    }
  }, [invitation])
  return useGathered(useRows(INBOXES)?.conversations, begin)
}

function isLaterNews({ accountId, date, calendar }: MeetingMail, than: MeetingMail): boolean {
  const known = than.calendar
  if (!calendar || !known?.uid || calendar.uid !== known.uid || calendar.recurrenceId !== known.recurrenceId)
    return false
  // Guests' answers have the meeting's id, too.
  if (accountId !== than.accountId || !['REQUEST', 'CANCEL'].includes(calendar.method)) return false
  const revisions = calendar.sequence - known.sequence
  return revisions > 0 || (revisions === 0 && date > than.date)
}
