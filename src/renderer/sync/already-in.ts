import type { MoveTarget } from '../../bridge/mail.ts'
import { archiveFolder, folderRole } from '../mailbox/folders.ts'
import type { MessageRow } from '../store/message-row.ts'

/** Whether the message already lies where the target would put it. */
export function isAlreadyIn(row: MessageRow, target: MoveTarget): boolean {
  if (row.gmailMessageId !== undefined) return isAlreadyInGmail(row, target)
  if (typeof target === 'object') return row.folder === target.path
  // Without a folder list the server decides.
  if (target === 'archive') return row.folder === archiveFolder(row.accountId)
  return folderRole(row.accountId, row.folder) === target
}

function isAlreadyInGmail({ folder, gmailLabelIds }: MessageRow, target: MoveTarget): boolean {
  const has = (label: string) => (gmailLabelIds ? gmailLabelIds.includes(label) : folder === label)
  const setAside = gmailLabelIds?.some((label) => label === 'TRASH' || label === 'SPAM') ?? false
  if (typeof target === 'object') return folder === target.path && !setAside
  switch (target) {
    case 'archive':
      return gmailLabelIds !== undefined && !has('INBOX') && !setAside
    case 'inbox':
      return !setAside && has('INBOX')
    case 'junk':
      return has('SPAM') && !(gmailLabelIds && (has('TRASH') || has('INBOX')))
    case 'trash':
      return has('TRASH')
  }
}
