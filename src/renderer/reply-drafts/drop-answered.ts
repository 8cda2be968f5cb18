import { emailKey } from '../../shared/email-address.ts'
import { removeReplyDraft } from '../insights/replies/reply-queue.ts'
import { useReplyDrafts } from '../insights/replies/reply-status.ts'
import { hasFolderList } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-identity.ts'
import { accountOfDraft } from '../store/reply-draft.ts'
import { listReplyDrafts } from '../store/reply-drafts.ts'
import { laterMessages, loadFolderLists, ownAddresses } from './later-messages.ts'

/** Removes the drafts of mail that has its answer, from here or from any other program. Answers how many. */
export async function dropAnsweredDrafts(): Promise<number> {
  const { accounts } = useApp.getState()
  const waiting = (await listReplyDrafts(db)).flatMap((draft) => {
    const account = accountOfDraft(draft, accounts)
    return account ? [{ draft, accountId: account.id }] : []
  })
  await loadFolderLists(waiting.map(({ accountId }) => accountId))
  let dropped = 0
  for (const { draft, accountId } of waiting) {
    if (!useReplyDrafts.getState().sent.has(draft.id) && !(await isAnswered(accountId, draft.messageId))) continue
    await removeReplyDraft(draft.id)
    dropped++
  }
  return dropped
}

async function isAnswered(accountId: string, messageId: string): Promise<boolean> {
  const rows = await db.messages.where('messageId').equals(messageId).toArray()
  const copies = rows.filter((row) => row.accountId === accountId)
  if (copies.some(({ flags }) => flags.answered)) return true
  const mail = copies.find(({ folder }) => folder === INBOX) ?? copies[0]
  if (!mail || !hasFolderList(accountId)) return false
  const own = ownAddresses()
  return (await laterMessages(mail)).some(({ from }) => own.has(emailKey(from.email)))
}
