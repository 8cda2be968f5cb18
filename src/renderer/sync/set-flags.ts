import type { MailFlags } from '../../shared/mail-message.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import { patchMessages } from '../store/patch-messages.ts'
import { beginFlagWrite, endFlagWrite, isLastFlagWrite, noteFlagSet } from './flag-revisions.ts'
import { cachedProjections, gmailIdsOf, type ServerBatch, serverBatches, serverIdentity } from './server-messages.ts'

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

export const markRead = (row: MessageRow, seen: boolean) => setFlag([row], 'seen', seen)
export const setSeen = (rows: readonly MessageRow[], seen: boolean) => setFlag(rows, 'seen', seen)
export const setStarred = (rows: readonly MessageRow[], flagged: boolean) => setFlag(rows, 'flagged', flagged)
export const markAnswered = (row: MessageRow) => setFlag([row], 'answered', true)

/** Sets a flag at once in the cache, then on the servers. Where a server refuses, the rows get it back. */
export async function setFlag(rows: readonly MessageRow[], flag: Flag, value: boolean): Promise<void> {
  const tracked: string[] = []
  try {
    const write = await applyLocally(rows, flag, value, tracked)
    if (!write) return
    const batches = serverBatches(rows.filter((row) => write.identities.has(serverIdentity(row))))
    const results = await Promise.allSettled(batches.map((batch) => sendBatch(batch, write)))
    for (const result of results) if (result.status === 'rejected') throw result.reason
  } finally {
    endFlagWrite(tracked)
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

async function sendBatch(batch: ServerBatch, write: FlagWrite): Promise<void> {
  const { accountId, folder, uidValidity, mails } = batch
  const change = { [write.flag]: write.value }
  const gmailMessageIds = gmailIdsOf(batch)
  try {
    if (gmailMessageIds.length === 0) {
      await getBridge().mail.setFlags(
        accountId,
        folder,
        mails.map(({ uid }) => uid),
        change,
        uidValidity
      )
    } else if (write.flag !== 'answered') {
      // Gmail keeps no such flag.
      await getBridge().mail.setFlags(accountId, folder, { gmailMessageIds }, change)
    }
  } catch (error) {
    await revert(write, new Set(mails.map(serverIdentity)))
    toastError(error)
  }
}

/** Gives the refused messages their flag back, unless the user has set it again since. */
async function revert({ flag, value, revision, changed }: FlagWrite, refused: ReadonlySet<string>): Promise<void> {
  await db.transaction('rw', db.messages, async () => {
    const ids = [...changed.values()]
      .filter((row) => refused.has(serverIdentity(row)) && isLastFlagWrite(row.id, flag, revision))
      .map(({ id }) => id)
    const rows = await db.messages.bulkGet(ids)
    await patchMessages(
      db,
      rows.flatMap((row) => (row ? [{ id: row.id, patch: { flags: { ...row.flags, [flag]: !value } } }] : []))
    )
  })
}
