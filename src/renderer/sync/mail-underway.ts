import type { MoveTarget } from '../../bridge/mail.ts'
import { archiveFolder } from '../mailbox/folders.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-identity.ts'
import { joinBody, type MessageRow, type StoredMessage } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import type { RowChanges, RowsListener } from '../store/row-changes.ts'

// Mail that is filed away leaves the cache at once, and its next row comes seconds later; of thousands, minutes.
// Meanwhile it still counts, and whoever asks for it is told no untruth.

export const UNDERWAY_MESSAGE = 'This email has just been moved. It opens once it is here.'

const ARCHIVE = 'Archive'
/** So long a mail's old row and its next one go side by side. */
const OVERLAP_MS = 1000

/** As they will lie in their new folders, by the ids that they had. */
const underway = new Map<string, MessageRow>()
const listeners = new Set<RowsListener>()

/** Nobody waits for what goes to Spam or Trash. Comes before the rows are deleted. */
export function awaitCopies(rows: readonly MessageRow[], target: MoveTarget): void {
  if (target === 'junk' || target === 'trash') return
  for (const row of rows) underway.set(row.id, { ...row, folder: folderOf(row.accountId, target) })
}

export function mailUnderway(): readonly MessageRow[] {
  return [...underway.values()]
}

export function isUnderway(id: string): boolean {
  return underway.has(id)
}

/** A mail by the id that it has, or had before it was filed away. Its body may still be on its way. */
export async function findMessage(id: string): Promise<StoredMessage | undefined> {
  const row = underway.get(id)
  return (await getFullMessage(db, id)) ?? (row && joinBody(row, await db.bodies.get(id)))
}

/** Like `db.onRowsChanged`, but mail that is filed away keeps its row, in another folder, until the next is there. */
export function onMailChanged(listener: RowsListener): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

db.onRowsChanged(({ stored, deleted }) => {
  // An undo has brought these back.
  for (const { id } of stored) underway.delete(id)
  const filed = deleted.flatMap((id) => underway.get(id) ?? [])
  tell({ stored: [...filed, ...stored], deleted: deleted.filter((id) => !underway.has(id)) })
  if (underway.size === 0 || stored.length === 0) return
  const present = new Set(stored.map(mailKey))
  const arrived = mailUnderway().filter((row) => present.has(mailKey(row)))
  // Whoever counts summaries has still to read those of the new rows.
  if (arrived.length > 0) setTimeout(() => endWait(arrived), OVERLAP_MS)
})

function endWait(arrived: readonly MessageRow[]): void {
  tell({ stored: [], deleted: arrived.map(({ id }) => id).filter((id) => underway.delete(id)) })
}

function tell(changes: RowChanges): void {
  for (const listener of [...listeners]) listener(changes)
}

function folderOf(accountId: string, target: Exclude<MoveTarget, 'junk' | 'trash'>): string {
  if (target === 'inbox') return INBOX
  return target === 'archive' ? (archiveFolder(accountId) ?? ARCHIVE) : target.path
}

/** Enough to tell that a mail has come: nothing is handed on by it. */
function mailKey({ accountId, messageId, from, date }: MessageRow): string {
  return [accountId, messageId, from.email, date].join('\0')
}
