import { useMemo } from 'react'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import { INBOX } from '../../store/mail-identity.ts'
import { accountOfDraft, type ReplyDraft } from '../../store/reply-draft.ts'
import { listReplyDrafts } from '../../store/reply-drafts.ts'
import { useLiveQuery } from '../../store/use-live-query.ts'
import { useReplyDrafts } from './reply-status.ts'

/** A reply that waits for the user. */
export interface ReplyQueueEntry {
  readonly draft: ReplyDraft
  readonly account: MailAccount
  /** The mail that it answers, where a copy is cached. */
  readonly mailId?: string
  /** One that has come since in the same conversation, about which the reply knows nothing. */
  readonly laterMailId?: string
}

/** The waiting replies of the present accounts, the latest answered mail first; nothing before they are read. */
export function useReplyQueue(): readonly ReplyQueueEntry[] | undefined {
  const accounts = useApp(({ accounts }) => accounts)
  const sent = useReplyDrafts(({ sent }) => sent)
  const waiting = useLiveQuery('reply queue', async () => {
    const drafts = await listReplyDrafts(db)
    const messageIds = drafts.map(({ messageId }) => messageId)
    const mails = await db.messages.where('messageId').anyOf(messageIds).toArray()
    const threadIds = mails.map(({ threadId }) => threadId)
    return { drafts, mails, threads: await db.messages.where('threadId').anyOf(threadIds).toArray() }
  })
  return useMemo(
    () =>
      waiting?.drafts.flatMap((draft) => {
        const account = accountOfDraft(draft, accounts)
        if (!account || sent.has(draft.id)) return []
        const copies = waiting.mails.filter(
          ({ accountId, messageId }) => accountId === account.id && messageId === draft.messageId
        )
        const mail = copies.find(({ folder }) => folder === INBOX) ?? copies[0]
        const later = waiting.threads.find(
          (row) =>
            row.accountId === account.id &&
            row.folder === INBOX &&
            row.threadId === mail?.threadId &&
            row.date > mail.date
        )
        return [{ draft, account, ...(mail && { mailId: mail.id }), ...(later && { laterMailId: later.id }) }]
      }),
    [waiting, accounts, sent]
  )
}

/** How many of them there are; 0 before that is known. */
export function useReplyQueueCount(): number {
  const accounts = useApp(({ accounts }) => accounts)
  const sent = useReplyDrafts(({ sent }) => sent)
  const drafts = useLiveQuery('reply drafts', () => listReplyDrafts(db)) ?? []
  return drafts.filter((draft) => accountOfDraft(draft, accounts) && !sent.has(draft.id)).length
}
