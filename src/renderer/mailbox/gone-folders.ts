import type { MailFolder } from '../../shared/mail-message.ts'
import { accountById, useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { forgetGoneFolders } from '../store/forget-gone-folders.ts'

/** Lets go of the folders that an IMAP server no longer lists: of their mail, and of a view of one. */
export async function leaveGoneFolders(accountId: string, listed: readonly MailFolder[]): Promise<void> {
  const account = accountById(useApp.getState().accounts, accountId)
  // Gmail's history tells what becomes of a label's mail. A list without the inbox can't be the whole one.
  if (!account || account.mailTransport === 'gmail-api') return
  if (!listed.some(({ specialUse }) => specialUse === 'inbox')) return

  const paths = new Set(listed.map(({ path }) => path))
  const { view, setView } = useUi.getState()
  if (view.kind === 'folder' && view.accountId === accountId && !paths.has(view.folder)) setView({ kind: 'inbox' })
  await forgetGoneFolders(db, accountId, paths)
}
