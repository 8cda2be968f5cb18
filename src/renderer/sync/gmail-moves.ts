import type { MoveTarget } from '../../bridge/mail.ts'
import { gmailFolderContains, gmailLabelOf, labelChangeOfMove } from '../../shared/gmail-labels.ts'
import { labelsOf, withLabelChange } from '../store/gmail-row-labels.ts'
import type { MessageRow } from '../store/message-row.ts'
import type { Relabelled } from '../store/relabel-rows.ts'
import { serverIdentity } from './server-messages.ts'

/** Gmail moves no draft, in whatever folder it shows. */
export function isGmailDraft(row: MessageRow): boolean {
  return row.gmailMessageId !== undefined && labelsOf(row).includes('DRAFT')
}

/**
 * What a move of these messages does to their cached rows. Over IMAP all leave; a Gmail message stays in the
 * folders whose labels it keeps.
 */
export function outcomeOfMove(
  cached: readonly MessageRow[],
  moving: readonly MessageRow[],
  target: MoveTarget
): { readonly removed: readonly MessageRow[]; readonly relabelled: readonly Relabelled[] } {
  const sources = new Map(moving.map((row) => [serverIdentity(row), row.folder]))
  const removed: MessageRow[] = []
  const relabelled: Relabelled[] = []
  for (const before of cached) {
    const source = before.gmailMessageId === undefined ? undefined : sources.get(serverIdentity(before))
    const after = source !== undefined && withLabelChange(before, labelChangeOfMove(source, gmailLabelOf(target)))
    if (!after || !gmailFolderContains(after.folder, labelsOf(after))) removed.push(before)
    else if (after !== before) relabelled.push({ before, after })
  }
  return { removed, relabelled }
}
