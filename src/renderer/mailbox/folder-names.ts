import type { MailFolder, SpecialUse } from '../../shared/mail-message.ts'
import type { MailboxRole } from '../state/view.ts'

/** In the order in which they stand above the other folders. */
export const SPECIAL_NAMES: Readonly<Record<SpecialUse, string>> = {
  inbox: 'Inbox',
  flagged: 'Starred',
  drafts: 'Drafts',
  sent: 'Sent',
  archive: 'Archive',
  junk: 'Spam',
  trash: 'Trash',
  all: 'All Mail'
}

/** The special folders that can be shown across all accounts. */
export const MAILBOXES: readonly { readonly role: MailboxRole; readonly label: string }[] = (
  ['sent', 'archive', 'junk', 'trash'] as const
).map((role) => ({ role, label: SPECIAL_NAMES[role] }))

export function folderDisplayName({ specialUse, name }: MailFolder): string {
  return specialUse ? SPECIAL_NAMES[specialUse] : name
}

/** The last part of a path, where the folder itself isn't known. */
export function folderLeafName(path: string, delimiter = '/'): string {
  return path.slice(path.lastIndexOf(delimiter) + delimiter.length) || path
}
