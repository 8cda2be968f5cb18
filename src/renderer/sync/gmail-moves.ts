import type { MoveTarget } from '../../bridge/mail.ts'
import { gmailFolderContains, gmailLabelOf, labelChangeOfMove } from '../../shared/gmail-labels.ts'
import { labelsOf, withLabelChange } from '../store/gmail-row-labels.ts'
import type { MessageRow } from '../store/message-row.ts'

/** Gmail moves no draft, in whatever folder it shows. */
export function isGmailDraft(row: MessageRow): boolean {
  return row.gmailMessageId !== undefined && labelsOf(row).includes('DRAFT')
}

/** The row once its message has been moved from `source` to the target. */
export function rowAfterMove(row: MessageRow, source: string, target: MoveTarget): MessageRow {
  return withLabelChange(row, labelChangeOfMove(source, gmailLabelOf(target)))
}

/** Whether the message then still lies in this row's folder. */
export function staysAfterMove(row: MessageRow, source: string, target: MoveTarget): boolean {
  return gmailFolderContains(row.folder, labelsOf(rowAfterMove(row, source, target)))
}
