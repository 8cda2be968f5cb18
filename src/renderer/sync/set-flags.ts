import type { MailFlags } from '../../shared/mail-message.ts'
import { singleFlightByKey } from '../../shared/single-flight.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { db } from '../store/database.ts'
import { withFlagsShown } from '../store/live-rows.ts'
import type { MessageRow } from '../store/message-row.ts'
import { patchMessages } from '../store/patch-messages.ts'
import { changeUnsentMarks, unsentMarks } from '../store/unsent-marks.ts'
import { beginFlagWrite, endFlagWrite, hasPendingFlags, isLastFlagWrite, noteFlagSet } from './flag-revisions.ts'
import { cachedProjections, gmailIdsOf, type ServerBatch, serverBatches, serverIdentity } from './server-messages.ts'

/** A server that syncs and yet keeps refusing a mark, as in a folder that can only be read, has the last word. */
export const MAX_MARK_FAILURES = 5
/** So many rows show their flag before it is stored: more than a window holds, and too few to make it pause. */
const MAX_SHOWN_AHEAD = 200

/** Where the program remembers what a server has yet to hear. Who answers mail sees to that mark alone. */
const UNSENT = { seen: 'unsentReadMarks', flagged: 'unsentStars' } as const

type Flag = keyof MailFlags

/** A change that the cache shows already and the servers have yet to make. */
interface FlagWrite {
  readonly flag: Flag
  readonly value: boolean
  readonly revision: number
  /** The cached rows whose flag it changed, by id. */
  readonly changed: ReadonlyMap<string, MessageRow>
  readonly identities: ReadonlySet<string>
}

/** Gets the rows whose change didn't reach their server. */
type OnFailure = (ids: readonly string[], write: FlagWrite, error: unknown) => Promise<void>

export const markRead = (row: MessageRow, seen: boolean) => setFlag([row], 'seen', seen)
export const setSeen = (rows: readonly MessageRow[], seen: boolean) => setFlag(rows, 'seen', seen)
export const setStarred = (rows: readonly MessageRow[], flagged: boolean) => setFlag(rows, 'flagged', flagged)

/** Marks opened mail as read. The user didn't ask for it, so a failure isn't told: the mark stays and goes later. */
export const markOpenedRead = (rows: readonly MessageRow[]) => setFlag(rows, 'seen', true, async () => {})

/** Sets a flag at once in the cache, then on the servers. Where a server refuses, the rows get it back. */
export async function setFlag(
  rows: readonly MessageRow[],
  flag: Flag,
  value: boolean,
  onFailure: OnFailure = takeBack
): Promise<void> {
  const tracked: string[] = []
  try {
    const ahead = rows.slice(0, MAX_SHOWN_AHEAD).map(({ id }) => id)
    const write = await withFlagsShown(ahead, { [flag]: value }, () => applyLocally(rows, flag, value, tracked))
    if (!write) return
    const batches = serverBatches(rows.filter((row) => write.identities.has(serverIdentity(row))))
    // From the start on, as the program may end before the servers answer.
    void noteUnsent([...write.changed.keys()], write, true)
    const unsent = new Set<string>()
    const results = await Promise.allSettled(
      batches.map((batch) =>
        sendBatch(batch, flag, value).catch((error: unknown) => {
          const refused = changedBy(write, batch)
          for (const id of refused) unsent.add(id)
          return onFailure(refused, write, error)
        })
      )
    )
    const sent = [...write.changed.keys()].filter((id) => !unsent.has(id))
    await noteUnsent(sent, write, false)
    for (const result of results) if (result.status === 'rejected') throw result.reason
  } finally {
    endFlagWrite(tracked)
  }
}

/** Tells an account's server, now that it answers again, what was read or starred meanwhile, or no longer is. */
export const sendUnsentFlags = singleFlightByKey(async (accountId: string): Promise<void> => {
  await sendUnsent(accountId, 'seen')
  await sendUnsent(accountId, 'flagged')
})

async function sendUnsent(accountId: string, flag: keyof typeof UNSENT): Promise<void> {
  const unsent = [...(await unsentMarks(db, UNSENT[flag])).keys()]
  const ids = unsent.filter((id) => id.startsWith(`${accountId}:`) && !hasPendingFlags(id))
  if (ids.length === 0) return
  beginFlagWrite(ids)
  try {
    const moving = await db.heldMoves.where('accountId').equals(accountId).toArray()
    const movingRows = new Map(moving.map(({ id, row }) => [id, row]))
    // Not what has gone since.
    const rows = (await db.messages.bulkGet(ids)).flatMap((row, index) => row ?? movingRows.get(ids[index] ?? '') ?? [])
    const failed = new Set<string>()
    for (const value of [true, false]) {
      for (const batch of serverBatches(rows.filter(({ flags }) => flags[flag] === value))) {
        await sendBatch(batch, flag, value).catch(() => {
          for (const mail of batch.mails) failed.add(serverIdentity(mail))
        })
      }
    }
    const stillUnsent = new Set(rows.filter((row) => failed.has(serverIdentity(row))).map(({ id }) => id))
    await changeUnsentMarks(db, UNSENT[flag], (marks) => {
      for (const id of ids) {
        const failures = (marks.get(id) ?? 0) + 1
        if (stillUnsent.has(id) && failures < MAX_MARK_FAILURES) marks.set(id, failures)
        else marks.delete(id)
      }
    })
  } finally {
    endFlagWrite(ids)
  }
}

/** Fills `tracked` with the messages whose flags answers from before must not touch until the write has ended. */
async function applyLocally(
  rows: readonly MessageRow[],
  flag: Flag,
  value: boolean,
  tracked: string[]
): Promise<FlagWrite | undefined> {
  return db.transaction('rw', db.messages, async () => {
    const cached = await cachedProjections(db, rows)
    // A row that has left the cache meanwhile still stands for a message on its server.
    const projections = [...new Map([...rows, ...cached].map((row) => [row.id, row])).values()]
    const changing = projections.filter(({ flags }) => flags[flag] !== value)
    if (changing.length === 0) return undefined
    const identities = new Set(changing.map(serverIdentity))
    // One by one: a whole mailbox is too many arguments for one call.
    for (const row of projections) if (identities.has(serverIdentity(row))) tracked.push(row.id)
    const revision = beginFlagWrite(tracked)
    for (const { id } of changing) noteFlagSet(id, flag, revision)
    const previous = await patchMessages(
      db,
      changing.map(({ id, flags }) => ({ id, patch: { flags: { ...flags, [flag]: value } } }))
    )
    const changed = new Map(previous.flatMap((row) => (row ? [[row.id, row] as const] : [])))
    return { flag, value, revision, changed, identities }
  })
}

async function sendBatch(batch: ServerBatch, flag: Flag, value: boolean): Promise<void> {
  const { accountId, folder, uidValidity, mails } = batch
  const change = { [flag]: value }
  const gmailMessageIds = gmailIdsOf(batch)
  if (gmailMessageIds.length === 0) {
    const uids = mails.map(({ uid }) => uid)
    await getBridge().mail.setFlags(accountId, folder, uids, change, uidValidity)
  } else if (flag !== 'answered') {
    // Gmail keeps no such flag.
    await getBridge().mail.setFlags(accountId, folder, { gmailMessageIds }, change)
  }
}

function changedBy({ changed }: FlagWrite, { mails }: ServerBatch): string[] {
  const identities = new Set(mails.map(serverIdentity))
  return [...changed.values()].filter((row) => identities.has(serverIdentity(row))).map(({ id }) => id)
}

/** Never rejects: the servers can be told without it. */
async function noteUnsent(ids: readonly string[], { flag, revision }: FlagWrite, unsent: boolean): Promise<void> {
  if (flag === 'answered') return
  const change = changeUnsentMarks(db, UNSENT[flag], (marks) => {
    for (const id of ids) {
      if (unsent) marks.set(id, 1)
      else if (isLastFlagWrite(id, flag, revision)) marks.delete(id)
    }
  })
  await change.catch((error: unknown) => console.error('[store]', error))
}

/** Gives the refused messages their flag back, unless the user has set it again since. */
async function takeBack(refused: readonly string[], write: FlagWrite, error: unknown): Promise<void> {
  const { flag, value, revision } = write
  await db.transaction('rw', db.messages, async () => {
    const ids = refused.filter((id) => isLastFlagWrite(id, flag, revision))
    const rows = await db.messages.bulkGet(ids)
    await patchMessages(
      db,
      rows.flatMap((row) => (row ? [{ id: row.id, patch: { flags: { ...row.flags, [flag]: !value } } }] : []))
    )
  })
  await noteUnsent(refused, write, false)
  toastError(error)
}
