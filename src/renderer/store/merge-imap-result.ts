import type { SyncResult } from '../../bridge/mail.ts'
import { makeMailId, uidOfMailId } from '../../shared/mail-ids.ts'
import { countUids, holdsUid } from '../../shared/uid-set.ts'
import type { PelliwickDB } from './database.ts'
import { type MergeOptions, never } from './merge-options.ts'
import type { StoredMessage } from './message-row.ts'
import { deleteWithInsights } from './messages.ts'
import { withMissing } from './missing-mail.ts'
import { copyTables, inherit } from './next-copy.ts'
import { sameFlags } from './patch-messages.ts'
import { storeFetched } from './store-fetched.ts'
import { type ImapCheckpoint, isGmailCheckpoint, type MissingMail } from './sync-state.ts'

export async function mergeImapResult(
  database: PelliwickDB,
  result: SyncResult,
  { hasPendingFlags = never, movedAway = never }: MergeOptions
): Promise<StoredMessage[]> {
  const { accountId, folder } = result
  const { messages, syncStates } = database
  return database.transaction('rw', [...copyTables(database), syncStates], async () => {
    const state = await syncStates.get([accountId, folder])
    const previous = state && !isGmailCheckpoint(state) ? state : undefined
    if (result.reset) {
      const cachedIds = await messages.where('[accountId+folder]').equals([accountId, folder]).primaryKeys()
      await deleteWithInsights(database, cachedIds)
    }

    const fetched = result.messages.filter(({ id }) => !movedAway(id))
    const fresh = await storeFetched(database, fetched, hasPendingFlags)
    await updateFlags(database, result, hasPendingFlags)
    await deleteWithInsights(database, await vanishedIds(database, result, previous))
    const next = await withMissingMail(database, nextCheckpoint(result, previous), result, previous)
    await deleteWithInsights(database, await absentIds(database, result, next.missing))
    // Last: a mail that was moved away and back has only now left its old row.
    await inherit(database, fresh)
    await syncStates.put(next)
    return fresh
  })
}

async function updateFlags(
  { messages }: PelliwickDB,
  result: SyncResult,
  hasPendingFlags: (id: string) => boolean
): Promise<void> {
  const updates = [...result.flagUpdates, ...((!result.reset && result.reconciledFlags?.updates) || [])]
  const flags = new Map(updates.map((update) => [idOf(result, update.uid), update.flags]))
  const rows = await messages.bulkGet([...flags.keys()])
  await messages.bulkPut(
    rows.flatMap((row) => {
      const current = row && flags.get(row.id)
      return current && !sameFlags(row.flags, current) && !hasPendingFlags(row.id) ? [{ ...row, flags: current }] : []
    })
  )
}

/** The cached messages that the server no longer has. */
async function vanishedIds(
  database: PelliwickDB,
  result: SyncResult,
  previous: ImapCheckpoint | undefined
): Promise<string[]> {
  const { vanishedUids, flagUpdates, reconciledFlags } = result
  const vanished = new Set(vanishedUids.map((uid) => idOf(result, uid)))
  const reported = await idsBetween(database, result, Math.min(...vanishedUids), Math.max(...vanishedUids))

  // The server listed every message from the lowest of these up to the page's newest, so whatever is cached in
  // that range and not listed has been expunged.
  const listed = new Set(flagUpdates.map(({ uid }) => idOf(result, uid)))
  const newest = previous?.uidValidity === result.uidValidity ? previous.highestUid : 0
  const inWindow = await idsBetween(database, result, Math.min(...flagUpdates.map(({ uid }) => uid)), newest)

  // A message whose flags were asked for and not answered is gone, too.
  const answered = new Set(reconciledFlags?.updates.map(({ uid }) => uid))
  const asked = (!result.reset && reconciledFlags?.requestedUids) || []

  return [
    ...new Set([
      ...reported.filter((id) => vanished.has(id)),
      ...inWindow.filter((id) => !listed.has(id)),
      ...asked.filter((uid) => !answered.has(uid)).map((uid) => idOf(result, uid))
    ])
  ]
}

/**
 * The same for the whole folder at once, as after another client has archived thousands. Counting is cheap, so
 * the keys are walked only when the numbers differ.
 */
async function absentIds(
  { messages }: PelliwickDB,
  result: SyncResult,
  missing: readonly MissingMail[] = []
): Promise<string[]> {
  const { accountId, folder, highestUid, presentUids } = result
  if (!presentUids) return []
  const cached = () =>
    messages
      .where('[accountId+folder+uid]')
      .between([accountId, folder, 1], [accountId, folder, highestUid], true, true)
  const oldest = await cached().first()
  if (!oldest) return []
  const missingHere = missing.filter(({ id }) => Number(id) >= oldest.uid && Number(id) <= highestUid).length
  if ((await cached().count()) + missingHere === countUids(presentUids, oldest.uid, highestUid)) return []
  // An id ends in its UID; reading them all at once is many times faster than a cursor.
  return (await cached().primaryKeys()).filter((id) => !holdsUid(presentUids, uidOfMailId(id)))
}

async function idsBetween(
  { messages }: PelliwickDB,
  { accountId, folder }: SyncResult,
  lowest: number,
  highest: number
): Promise<string[]> {
  // The extremes of an empty list lie the wrong way round.
  if (lowest > highest) return []
  return messages
    .where('[accountId+folder+uid]')
    .between([accountId, folder, lowest], [accountId, folder, highest], true, true)
    .primaryKeys()
}

function idOf({ accountId, folder, uidValidity }: SyncResult, uid: number): string {
  return makeMailId(accountId, folder, uidValidity, uid)
}

function withMissingMail(
  database: PelliwickDB,
  next: ImapCheckpoint,
  result: SyncResult,
  previous: ImapCheckpoint | undefined
): Promise<ImapCheckpoint> {
  const { presentUids, reset, uidValidity } = result
  const continued = !reset && previous?.uidValidity === uidValidity ? previous : undefined
  const known = continued?.missing?.filter(({ id }) => !presentUids || holdsUid(presentUids, Number(id)))
  const isNews = (id: string) => continued !== undefined && Number(id) > (continued.repairThroughUid ?? 0)
  return withMissing(database, next, result, known, isNews)
}

/** Replaces the previous one: each field is kept or dropped by a rule of its own. */
function nextCheckpoint(result: SyncResult, previous: ImapCheckpoint | undefined): ImapCheckpoint {
  const { accountId, folder, uidValidity, highestUid, reset, reconciledFlags } = result
  const continued = !reset && previous?.uidValidity === uidValidity ? previous : undefined
  const { repairThroughUid = 0 } = continued ?? {}
  // Of what has come into an empty folder only the newest is here: "nothing older" no longer holds.
  const filled = continued?.highestUid === 0 && highestUid > 0
  const { oldestUid, olderExhausted } = (filled ? undefined : continued) ?? {}
  const scanned = reconciledFlags ? Math.max(...reconciledFlags.requestedUids) : previous?.flagScanUid
  return {
    accountId,
    folder,
    uidValidity,
    highestUid,
    lastSyncAt: Date.now(),
    ...(oldestUid !== undefined && { oldestUid }),
    ...(olderExhausted !== undefined && { olderExhausted }),
    ...(highestUid < repairThroughUid && { repairThroughUid }),
    ...(!reset && scanned !== undefined && { flagScanUid: scanned })
  }
}
