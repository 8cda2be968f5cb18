import type { MoveTarget } from '../../bridge/mail.ts'
import { archiveFolder } from '../mailbox/folders.ts'
import { db } from '../store/database.ts'
import { INBOX, isSameMail } from '../store/mail-identity.ts'
import { joinBody, type MessageRow, type StoredMessage } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import type { RowChanges } from '../store/row-changes.ts'

// Mail that is filed away leaves the cache at once, and its next row comes seconds later; of thousands, minutes.
// Meanwhile it still counts, and whoever asks for it is told no untruth.

/** What has changed about the mail that counts. */
export interface MailChanges extends RowChanges {
  /** Rows that have left for another folder, with the name of that. */
  readonly filed: readonly MessageRow[]
}

type MailListener = (changes: MailChanges) => void

export const UNDERWAY_MESSAGE = 'This email has just been moved. It opens once it is here.'

const ARCHIVE = 'Archive'
/** So long a mail's old row and its next one go side by side. */
const OVERLAP_MS = 1000

/** As they will lie in their new folders, by the ids that they had. */
const underway = new Map<string, MessageRow>()
const listeners = new Set<MailListener>()

/** Nobody waits for what goes to Spam or Trash. Comes before the rows are deleted. */
export function awaitCopies(rows: readonly MessageRow[], target: MoveTarget): void {
  if (target === 'junk' || target === 'trash') return
  for (const [accountId, own] of Map.groupBy(rows, ({ accountId }) => accountId)) {
    const folder = folderOf(accountId, target)
    for (const row of own) underway.set(row.id, { ...row, folder })
  }
}

export function mailUnderway(): readonly MessageRow[] {
  return [...underway.values()]
}

export function isUnderway(id: string): boolean {
  return underway.has(id)
}

/** The next rows of a removed account's mail never come. */
export function forgetUnderway(accountId: string): void {
  endWait(mailUnderway().filter((row) => row.accountId === accountId))
}

/** A mail by the id that it has, or had before it was filed away. Its body may still be on its way. */
export async function findMessage(id: string): Promise<StoredMessage | undefined> {
  const row = underway.get(id)
  return (await getFullMessage(db, id)) ?? (row && joinBody(row, await db.bodies.get(id)))
}

/** Like `db.onRowsChanged`, but the rows of mail that is filed away are deleted only when the next are there. */
export function onMailChanged(listener: MailListener): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

db.onRowsChanged(({ stored, deleted }) => {
  // An undo has brought these back.
  for (const { id } of stored) underway.delete(id)
  const filed = deleted.flatMap((id) => underway.get(id) ?? [])
  tell({ stored, filed, deleted: deleted.filter((id) => !underway.has(id)) })
  if (underway.size === 0 || stored.length === 0) return
  const named = Map.groupBy(stored, ({ messageId }) => messageId)
  const arrived = mailUnderway().filter((row) => named.get(row.messageId)?.some((each) => isSameMail(each, row)))
  // Whoever counts summaries has still to read those of the new rows.
  if (arrived.length > 0) setTimeout(() => endWait(arrived), OVERLAP_MS)
})

function endWait(arrived: readonly MessageRow[]): void {
  tell({ stored: [], filed: [], deleted: arrived.map(({ id }) => id).filter((id) => underway.delete(id)) })
}

function tell(changes: MailChanges): void {
  for (const listener of [...listeners]) listener(changes)
}

function folderOf(accountId: string, target: Exclude<MoveTarget, 'junk' | 'trash'>): string {
  if (target === 'inbox') return INBOX
  return target === 'archive' ? (archiveFolder(accountId) ?? ARCHIVE) : target.path
}
