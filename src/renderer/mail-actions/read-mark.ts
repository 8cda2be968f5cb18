import { MailOpen } from 'lucide-react'
import { UnreadIcon } from '../kit/marks.tsx'
import type { MessageRow } from '../store/message-row.ts'
import { setConversationsSeen } from '../sync/conversation-actions.ts'
import type { BulkAction } from './mail-action.ts'

/** The shown conversation's messages whose mark is the user's business: the reader no longer marks them read. */
export const settledMarks = new Set<string>()

const markRead: BulkAction = {
  label: 'Mark as read',
  menuLabel: 'Mark as Read',
  icon: MailOpen,
  onMail: (mail) => setConversationsSeen([mail], true),
  onChecked: (rows) => setConversationsSeen(rows, true)
}

export const markUnread: BulkAction = {
  label: 'Mark as unread',
  menuLabel: 'Mark as Unread',
  icon: UnreadIcon,
  key: 'u',
  onMail(mail) {
    // For good, also one that was about to be marked read.
    settledMarks.add(mail.id)
    return setConversationsSeen([mail], false)
  },
  onChecked: (rows) => setConversationsSeen(rows, false)
}

/** Marks as read unless all are. */
export function readActionFor(rows: readonly Pick<MessageRow, 'flags'>[]): BulkAction {
  return rows.some(({ flags }) => !flags.seen) ? markRead : markUnread
}
