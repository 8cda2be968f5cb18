import type { FolderLists, FolderReference } from '../mailbox/folders.ts'
import { readyFolders } from '../mailbox/folders.ts'
import type { MailFilter } from '../state/mail-filter.ts'
import type { View } from '../state/view.ts'
import { INBOX } from '../store/mail-identity.ts'

/** The accounts whose mail the list can show. */
export function scopeAccountIds(view: View, filter: MailFilter, accountIds: readonly string[]): readonly string[] {
  if (view.kind === 'account' || view.kind === 'folder') return [view.accountId]
  return filter.accountIds.length > 0 ? filter.accountIds : accountIds
}

/** The folders whose older mail the end of the list fetches. */
export function olderMailFolders(
  view: View,
  listed: readonly FolderReference[],
  scope: readonly string[]
): readonly FolderReference[] {
  if (view.kind === 'folder' || view.kind === 'mailbox') {
    return listed.filter(({ accountId }) => scope.includes(accountId))
  }
  return scope.map((accountId) => ({ accountId, folder: INBOX }))
}

/** Whether the list shows what the user wrote, and so names recipients. */
export function isOutgoing(view: View, lists: FolderLists): boolean {
  if (view.kind === 'mailbox') return view.role === 'sent'
  if (view.kind !== 'folder') return false
  const folder = readyFolders(lists, view.accountId).find(({ path }) => path === view.folder)
  return folder?.specialUse === 'sent' || folder?.specialUse === 'drafts'
}
