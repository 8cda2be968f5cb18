import type { MoveTarget } from '../../bridge/mail.ts'
import { ALL_MAIL, gmailFolderContains, gmailLabelOf } from '../../shared/gmail-labels.ts'
import type { MessageRow } from '../store/message-row.ts'

/** Folders that aren't labels of the user's own. */
const SYSTEM_FOLDERS = ['INBOX', 'SENT', 'DRAFT', 'TRASH', 'SPAM', 'STARRED', ALL_MAIL]

/** Whether a message still lies in this row's folder once it has been moved from `source` to the target. */
export function staysAfterMove(row: MessageRow, source: string, target: MoveTarget): boolean {
  return gmailFolderContains(row.folder, labelsAfterMove(row.gmailLabelIds ?? [row.folder], source, target))
}

/** What the Gmail API makes of a move: a move to the archive, for one, only takes the inbox label away. */
function labelsAfterMove(labelIds: readonly string[], source: string, target: MoveTarget): string[] {
  const label = gmailLabelOf(target)
  if (label === 'TRASH') return [...labelIds, label]
  const removed = new Set(['TRASH', 'SPAM'])
  if (label !== 'STARRED') removed.add('INBOX')
  if (label !== ALL_MAIL && !SYSTEM_FOLDERS.includes(source)) removed.add(source)
  return [...labelIds.filter((id) => !removed.has(id)), label]
}
