import type { MoveTarget } from '../../bridge/mail.ts'
import type { PelliwickDB } from './database.ts'
import type { HeldMove } from './held-move.ts'
import { folderKey } from './mail-keys.ts'
import { detachMessages } from './mail-metadata.ts'
import { gmailCopies } from './merge-gmail-message.ts'
import type { MessageRow } from './message-row.ts'
import { restoreMessages } from './messages.ts'
import { type ReplacedRow, remapGmailReferences } from './remap-gmail-references.ts'
import { isGmailCheckpoint, type SyncState } from './sync-state.ts'

/** Takes rows out of the cache and keeps them aside until their move is settled. */
export async function holdMessages(
  database: PelliwickDB,
  moveId: string,
  rows: readonly MessageRow[],
  target: MoveTarget
): Promise<void> {
  const bodies = await detachMessages(
    database,
    rows.map(({ id }) => id)
  )
  const taken = rows.filter(({ id }) => bodies.has(id))
  await database.heldMoves.bulkPut(
    taken.map((row): HeldMove => {
      const body = bodies.get(row.id)
      return { moveId, id: row.id, accountId: row.accountId, row, ...(body && { body }), target }
    })
  )
}

/** The server has moved them: they are gone for good, and what pointed at them points at a copy that stayed. */
export async function settleHeldMessages(
  database: PelliwickDB,
  moveId: string,
  rows: readonly MessageRow[]
): Promise<void> {
  const { messages, todos, assistantChats, drafts, heldMoves } = database
  await database.transaction('rw', messages, todos, assistantChats, drafts, heldMoves, async () => {
    const replaced: ReplacedRow[] = []
    for (const source of rows) {
      const [target] = await gmailCopies(database, source.accountId, source.gmailMessageId)
      if (target) replaced.push({ source, target })
    }
    await remapGmailReferences(database, replaced)
    await heldMoves.bulkDelete(rows.map(({ id }) => [moveId, id]))
  })
}

/** Puts rows back whose move was undone or refused. */
export async function putBackHeldMessages(
  database: PelliwickDB,
  moveId: string,
  rows: readonly MessageRow[]
): Promise<void> {
  const { messages, bodies, syncStates, heldMoves } = database
  await database.transaction('rw', messages, bodies, syncStates, heldMoves, async () => {
    const held = await heldMoves.bulkGet(rows.map(({ id }) => [moveId, id]))
    await putBack(
      database,
      held.filter((move) => move !== undefined)
    )
  })
}

/**
 * Puts back what moves of an earlier page have left over, before anything is synced. Nobody knows whether
 * their servers still hold these messages in the folder, so the next sync of it asks about them first.
 */
export async function restoreHeldMessages(database: PelliwickDB): Promise<void> {
  const { messages, bodies, syncStates, heldMoves } = database
  await database.transaction('rw', messages, bodies, syncStates, heldMoves, async () => {
    const restored = await putBack(database, await heldMoves.toArray())
    for (const rows of Map.groupBy(restored, folderOf).values()) {
      const state = rows[0] && (await syncStates.get([rows[0].accountId, rows[0].folder]))
      if (state) await syncStates.put(await scanFrom(database, state, rows))
    }
  })
}

const folderOf = ({ accountId, folder }: MessageRow) => folderKey(accountId, folder)

/**
 * Answers the rows that are back. Those of a folder that has been numbered anew since, or that is no longer
 * synced, would stand for other messages or none.
 */
async function putBack(database: PelliwickDB, held: readonly HeldMove[]): Promise<MessageRow[]> {
  const { messages, syncStates, heldMoves } = database
  const folders = new Map(held.map(({ row }) => [folderOf(row), [row.accountId, row.folder] as [string, string]]))
  const states = await syncStates.bulkGet([...folders.values()])
  const numbered = new Map([...folders.keys()].map((key, index) => [key, states[index]?.uidValidity]))
  const cached = new Set(
    await messages
      .where('id')
      .anyOf(held.map(({ id }) => id))
      .primaryKeys()
  )
  const missing = held.filter(({ id, row }) => numbered.get(folderOf(row)) === row.uidValidity && !cached.has(id))
  const rows = missing.map(({ row }) => row)
  await restoreMessages(
    database,
    rows,
    missing.map(({ body }) => body)
  )
  await heldMoves.bulkDelete(held.map(({ moveId, id }) => [moveId, id]))
  return rows
}

/** Sets the folder's walk through its flags back to right before the first of these rows. */
async function scanFrom({ messages }: PelliwickDB, state: SyncState, rows: readonly MessageRow[]): Promise<SyncState> {
  if (!isGmailCheckpoint(state)) return { ...state, flagScanUid: Math.min(...rows.map(({ uid }) => uid)) - 1 }
  const first = rows.map(({ gmailMessageId = '' }) => gmailMessageId).sort()[0] ?? ''
  const { accountId, folder, gmailFlagScanId: _previous, ...rest } = state
  const before = await messages
    .where('[accountId+folder+gmailMessageId]')
    .between([accountId, folder, ''], [accountId, folder, first], true, false)
    .last()
  const gmailFlagScanId = before?.gmailMessageId
  return { ...rest, accountId, folder, ...(gmailFlagScanId !== undefined && { gmailFlagScanId }) }
}
