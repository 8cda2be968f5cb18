import type { MailAccount } from '../../shared/mail-account.ts'
import { replyDraftKey } from '../insights/replies/reply-queue.ts'
import { hasThreadableMessageId } from '../insights/replies/reply-rules.ts'
import type { ReplyDraftSettings } from '../insights/replies/reply-settings.ts'
import { accountWrittenTo, useApp } from '../state/app.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import { folderRowPages } from '../store/row-pages.ts'

/** Fewer than usual: each row costs a hash and two lookups. */
const ROWS_AT_ONCE = 200

export interface Candidate {
  readonly row: MessageRow
  /** That the reply leaves from. */
  readonly account: MailAccount
  /** Of its draft and its check. */
  readonly key: string
  /** All the names that these could have: the mail may have come to several of the user's mailboxes. */
  readonly keys: readonly string[]
}

type Scope = ReplyDraftSettings['scope']

/** The mail of all inboxes about which nothing has been decided, the newest first. */
export async function undecidedMail(since: number, scope: Scope): Promise<readonly Candidate[]> {
  const found: Candidate[] = []
  const { accounts } = useApp.getState()
  for (const holder of accounts) {
    for await (const rows of folderRowPages(db, { accountId: holder.id, folder: INBOX, since }, ROWS_AT_ONCE)) {
      const keyed = rows
        .filter(({ messageId }) => hasThreadableMessageId(messageId))
        .map(async (row) => {
          const account = accountWrittenTo(row, accounts) ?? holder
          const keys = await Promise.all(accounts.map(({ email }) => replyDraftKey(email, row.messageId)))
          return { row, account, key: await replyDraftKey(account.email, row.messageId), keys }
        })
      found.push(...(await stillUndecided(await Promise.all(keyed), scope)))
    }
  }
  // Of two copies, all the user's computers take the same.
  return found.sort((a, b) => b.row.date - a.row.date || (a.key < b.key ? -1 : 1))
}

/** Mail that got no draft because a reply was only optional is open again once such replies are wanted. */
export async function stillUndecided(candidates: readonly Candidate[], scope: Scope): Promise<readonly Candidate[]> {
  const keys = [...new Set(candidates.flatMap(({ keys }) => keys))]
  const [drafts, checks] = await Promise.all([db.replyDrafts.bulkGet(keys), db.replyChecks.bulkGet(keys)])
  const undecided = new Set(
    keys.filter((_, index) => {
      const decision = checks[index]?.decision
      return !drafts[index] && (decision === undefined || (decision === 'optional' && scope === 'all'))
    })
  )
  return candidates.filter(({ keys }) => keys.every((key) => undecided.has(key)))
}
