import { useCallback } from 'react'
import { isLaterNews, type MeetingMail } from '../mailbox/meeting-news.ts'
import { useGathered } from '../mailbox/use-gathered.ts'
import { useRows } from '../mailbox/view-rows.ts'
import type { ConversationRows } from '../store/grouped-rows.ts'
import { INBOX } from '../store/mail-identity.ts'

const INBOXES = [{ folder: INBOX }]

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
