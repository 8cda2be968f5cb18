import type { PelliwickDB } from './database.ts'
import { INBOX } from './mail-identity.ts'
import { deleteWithInsights } from './messages.ts'
import { slicesOf } from './slices.ts'
import { isGmailCheckpoint } from './sync-state.ts'

/**
 * Clears what was cached over IMAP when an account is now read over the Gmail API: the same mail comes back
 * under other ids and inherits what is known of it. With the inbox go the account's other IMAP
 * folders: Gmail has no folders of those names, and every action on their mail would fail.
 */
export async function retireImapCopies(
  database: PelliwickDB,
  accountId: string,
  folder: string,
  replacesCheckpoint: boolean
): Promise<void> {
  const { messages, syncStates } = database
  const wholeAccount = folder === INBOX && replacesCheckpoint
  const ids = await (wholeAccount
    ? messages.where('accountId').equals(accountId).primaryKeys()
    : messages.where('[accountId+folder]').equals([accountId, folder]).primaryKeys())
  const imapIds: string[] = []
  for (const slice of slicesOf(ids)) {
    const rows = await messages.bulkGet(slice)
    imapIds.push(...rows.flatMap((row) => (row && row.gmailMessageId === undefined ? [row.id] : [])))
  }
  await deleteWithInsights(database, imapIds)
  if (!wholeAccount) return
  await syncStates
    .where('accountId')
    .equals(accountId)
    .filter((state) => !isGmailCheckpoint(state))
    .delete()
}
