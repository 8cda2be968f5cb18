import type { MailFolder } from '../../shared/mail-message.ts'
import type { PelliwickDB } from './database.ts'

/** Where an account's folders are kept as the server has last listed them, for a start without a network. */
export const folderListKey = (accountId: string) => `folders:${accountId}`

export async function saveFolderList(
  { prefs }: PelliwickDB,
  accountId: string,
  folders: readonly MailFolder[]
): Promise<void> {
  await prefs.put({ key: folderListKey(accountId), value: folders })
}

export async function savedFolderList({ prefs }: PelliwickDB, accountId: string): Promise<readonly MailFolder[]> {
  return ((await prefs.get(folderListKey(accountId)))?.value ?? []) as readonly MailFolder[]
}
