import type { MoveTarget } from '../../bridge/mail.ts'
import { gmailLabelOf, labelChangeOfMove } from '../../shared/gmail-labels.ts'
import { newId } from '../state/new-id.ts'
import type { PelliwickDB } from './database.ts'
import { deleteKeys } from './delete-keys.ts'
import { withLabelChange } from './gmail-row-labels.ts'
import type { HeldMove } from './held-move.ts'
import { keepInAllMail } from './keep-in-all-mail.ts'
import { folderKey } from './mail-identity.ts'
import type { MessageRow } from './message-row.ts'
import { copyTables, leaveForGood } from './next-copy.ts'
import type { Relabelled } from './relabel-rows.ts'
import { slicesOf } from './slices.ts'
import { isGmailCheckpoint, type SyncState, withRechecks } from './sync-state.ts'

/** Messages on their way: gone from the cache, and still to be moved on their servers. */
export interface Departure {
  readonly moveId: string
  readonly target: MoveTarget
  /** The messages to move, each with the row that the user acted on. */
  readonly moving: readonly MessageRow[]
  /** The rows that left the cache. */
  readonly removed: readonly MessageRow[]
  /** The Gmail rows that stayed, with other labels. Only the page that began the move knows them. */
  readonly relabelled: readonly Relabelled[]
  /** Begun by an earlier page. */
  readonly resumed?: true
}

/** They sort by time: of two moves of one Gmail message, the later has to reach the server later. */
export function newMoveId(): string {
  return `${new Date().toISOString()} ${newId()}`
}

/**
 * Takes messages out of the cache for a move and keeps their rows aside until it is settled. Their bodies and
 * summaries stay where they are: an undo brings the messages back under the same ids, and copying bodies would
 * take longer than all the rest. Runs in the caller's transaction.
 */
export async function detachMessages(
  database: PelliwickDB,
  { moveId, target, moving, removed: rows }: Departure
): Promise<void> {
  const movingIds = new Set(moving.map(({ id }) => id))
  const removedIds = new Set(rows.map(({ id }) => id))
  const record = (row: MessageRow): HeldMove => ({
    moveId,
    id: row.id,
    accountId: row.accountId,
    row,
    target,
    ...(!movingIds.has(row.id) && { role: 'follows' }),
    ...(!removedIds.has(row.id) && { role: 'stays' })
  })
  for (const slice of slicesOf([...rows, ...moving.filter(({ id }) => !removedIds.has(id))])) {
    await database.heldMoves.bulkPut(slice.map(record))
  }
  await deleteKeys(
    database.messages,
    rows.map(({ id }) => id)
  )
}

/** The moves that an earlier page has begun and not seen to their end, the oldest first. */
export async function unfinishedMoves({ heldMoves }: PelliwickDB): Promise<Departure[]> {
  return [...Map.groupBy(await heldMoves.toArray(), ({ moveId }) => moveId)].flatMap(([moveId, held]) => {
    const rowsBut = (role: HeldMove['role']) => held.filter((move) => move.role !== role).map(({ row }) => row)
    return held[0]
      ? [{ moveId, target: held[0].target, moving: rowsBut('follows'), removed: rowsBut('stays'), relabelled: [] }]
      : []
  })
}

/** Ends the move for those of these rows that it left where they were: they have nothing to settle or put back. */
export async function forgetStayingRows(
  { heldMoves }: PelliwickDB,
  { moveId, removed }: Departure,
  rows: readonly MessageRow[]
): Promise<void> {
  const removedIds = new Set(removed.map(({ id }) => id))
  const staying = rows.filter(({ id }) => !removedIds.has(id))
  if (staying.length > 0) await heldMoves.bulkDelete(staying.map(({ id }) => [moveId, id]))
}

/** The server has moved them: they are gone for good, and what is known of them goes to their next copies. */
export async function settleHeldMessages(
  database: PelliwickDB,
  moveId: string,
  rows: readonly MessageRow[]
): Promise<void> {
  const { heldMoves } = database
  await database.transaction('rw', copyTables(database), async () => {
    const keys = rows.map(({ id }): [string, string] => [moveId, id])
    const held = await heldMoves.bulkGet(keys)
    await heldMoves.bulkDelete(keys)
    await keepInAllMail(
      database,
      held.flatMap((move) => (move?.row.gmailMessageId === undefined ? [] : [labelledAfter(move)]))
    )
    // The held row may have got a summary since it was taken away.
    await letGo(
      database,
      rows.map((row, index) => held[index]?.row ?? row)
    )
  })
}

function labelledAfter({ row, target }: HeldMove): MessageRow {
  return withLabelChange(row, labelChangeOfMove(row.folder, gmailLabelOf(target)))
}

/** Puts rows back whose move was undone before their servers heard of it. */
export async function putBackHeldMessages(
  database: PelliwickDB,
  moveId: string,
  rows: readonly MessageRow[]
): Promise<void> {
  const { syncStates } = database
  await database.transaction('rw', [...copyTables(database), syncStates], async () => {
    await putBack(
      database,
      rows.map(({ id }) => [moveId, id])
    )
  })
}

/**
 * Puts rows back whose move has failed. Nobody knows whether their servers still hold these messages in the
 * folder, so the next sync of it asks about them first, and about `alsoAsk`: a Gmail move may leave its row in place.
 */
export async function restoreHeldMessages(
  database: PelliwickDB,
  keys: readonly [moveId: string, id: string][],
  alsoAsk: readonly MessageRow[] = []
): Promise<void> {
  const { syncStates } = database
  await database.transaction('rw', [...copyTables(database), syncStates], async () => {
    const restored = await putBack(database, keys)
    for (const rows of Map.groupBy([...restored, ...alsoAsk], folderOf).values()) {
      const state = rows[0] && (await syncStates.get([rows[0].accountId, rows[0].folder]))
      if (state) await syncStates.put(scanFrom(state, rows))
    }
  })
}

const folderOf = ({ accountId, folder }: Pick<MessageRow, 'accountId' | 'folder'>) => folderKey(accountId, folder)

/**
 * Answers the rows that are back. Those of a folder that has been numbered anew since, or that is no longer
 * synced, would stand for other messages or none.
 */
async function putBack(database: PelliwickDB, keys: readonly [string, string][]): Promise<MessageRow[]> {
  const { messages, syncStates, heldMoves } = database
  const states = await syncStates.toArray()
  const numbering = new Map(states.map((state) => [folderOf(state), state.uidValidity]))
  const restored: MessageRow[] = []
  for (const slice of slicesOf(keys)) {
    const held = (await heldMoves.bulkGet(slice)).filter((move) => move !== undefined)
    const ids = held.map(({ id }) => id)
    const cached = await cachedIds(database, ids)
    const rows = held
      .map(({ row }) => row)
      .filter((row) => numbering.get(folderOf(row)) === row.uidValidity && !cached.has(row.id))
    await messages.bulkPut(rows)
    await heldMoves.bulkDelete(slice)
    await letGo(
      database,
      held.map(({ row }) => row)
    )
    restored.push(...rows)
  }
  return restored
}

/** Ends what was kept of those of these messages that haven't come back. */
async function letGo(database: PelliwickDB, rows: readonly MessageRow[]): Promise<void> {
  const cached = await cachedIds(
    database,
    rows.map(({ id }) => id)
  )
  const gone = rows.filter(({ id }) => !cached.has(id))
  await deleteKeys(
    database.bodies,
    gone.map(({ id }) => id)
  )
  await leaveForGood(database, gone)
}

async function cachedIds({ messages }: PelliwickDB, ids: readonly string[]): Promise<ReadonlySet<string>> {
  return new Set(await messages.where('id').anyOf(ids).primaryKeys())
}

/** Has the next sync ask about these rows; over IMAP, by setting the walk through the flags back to before the first. */
function scanFrom(state: SyncState, rows: readonly MessageRow[]): SyncState {
  const gmailMessageIds = rows.flatMap(({ gmailMessageId }) => gmailMessageId ?? [])
  if (isGmailCheckpoint(state)) return withRechecks(state, gmailMessageIds)
  const lowest = rows.reduce((least, { uid }) => Math.min(least, uid), state.highestUid)
  return { ...state, flagScanUid: lowest - 1 }
}
