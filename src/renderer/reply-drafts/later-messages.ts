import { emailKey } from '../../shared/email-address.ts'
import { messageRole } from '../mailbox/conversations.ts'
import { folderRole, hasFolderList, loadFolders } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { db } from '../store/database.ts'
import { messageIdentity } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'

/**
 * What has been written in a mail's conversation since. A draft that was begun elsewhere has not been written yet,
 * and only the account's folder list tells one: without that list, none of these is certain.
 */
export async function laterMessages(mail: MessageRow): Promise<readonly MessageRow[]> {
  const thread = await db.messages.where('threadId').equals(mail.threadId).toArray()
  return thread.filter(
    (row) =>
      row.accountId === mail.accountId &&
      row.date > mail.date &&
      messageIdentity(row) !== messageIdentity(mail) &&
      messageRole(row, folderRole) !== 'drafts'
  )
}

/** Right after the start no list is there. */
export async function loadFolderLists(accountIds: readonly string[]): Promise<void> {
  await Promise.all([...new Set(accountIds)].filter((id) => !hasFolderList(id)).map((id) => loadFolders(id)))
}

export function ownAddresses(): ReadonlySet<string> {
  return new Set(useApp.getState().accounts.map(({ email }) => emailKey(email)))
}
