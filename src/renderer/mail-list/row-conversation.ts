import { listCounterpart } from '../kit/people.ts'
import type { ListRow } from '../mailbox/conversations.ts'
import { participantsLabel } from '../mailbox/participants.ts'
import { useThreadSummary } from '../mailbox/use-conversation.ts'
import { useSelfEmails } from '../mailbox/use-mail-list.ts'

export interface RowConversation {
  /** Who takes part. */
  readonly label: string
  readonly count: number
  /** That of the first message, without what answers put before it. */
  readonly subject: string
}

export function useRowConversation(row: ListRow, outgoing: boolean): RowConversation {
  const summary = useThreadSummary(row)
  const selfEmails = useSelfEmails()
  const count = Math.max(summary?.count ?? 0, row.conversation?.ids.length ?? 1)
  const isConversation = summary !== undefined && count > 1
  return {
    label:
      isConversation && !outgoing
        ? participantsLabel(summary.senders, selfEmails)
        : listCounterpart(row, outgoing).label,
    count,
    subject: isConversation ? summary.subject : row.subject
  }
}
