import type { Table } from 'dexie'
import type { MailFlags } from '../../shared/mail-message.ts'
import { categorizeMail } from './categorize-mail.ts'
import type { PelliwickDB } from './database.ts'
import type { MailMetadata, StoredInsight } from './insight-row.ts'
import { isSameMail } from './mail-identity.ts'
import { never } from './merge-options.ts'
import type { MessageRow } from './message-row.ts'
import { readKeys } from './read-keys.ts'
import { type ReplacedRow, referencedMailIds, remapReferences } from './remap-references.ts'
import { slicesOf } from './slices.ts'

// A mail has a row for each folder that it lies in, and over IMAP another with every move. What the user and the AI
// have made of it goes from the row that leaves to the copy that stays, or to the next that comes.

/** How long a row is remembered that left without a copy. */
const REMEMBERED_MS = 30 * 24 * 3_600_000
/** Scanners give all their mail the same Message-ID. */
const MAX_NAMESAKES = 50

/** What is known of a mail, on one of its rows. */
export type KnownMail = Pick<MailMetadata, 'row' | 'insight'>

/** What a row takes over where it has nothing of its own. */
interface Gift {
  readonly to: string
  readonly from: KnownMail
  /** The user has just set them on the other row of this Gmail message. */
  readonly flags?: MailFlags
}

/** The tables that a row's leaving or coming may change. */
export function copyTables(database: PelliwickDB) {
  const { messages, bodies, insights, mailMetadata, heldMoves, todos, assistantChats, drafts } = database
  return [messages, bodies, insights, mailMetadata, heldMoves, todos, assistantChats, drafts]
}

/** For rows that have been deleted and won't be put back. Runs in the caller's transaction, over `copyTables`. */
export async function leaveForGood(database: PelliwickDB, rows: readonly MessageRow[]): Promise<void> {
  if (rows.length === 0) return
  await passOn(database, await knownMail(database, rows, await referencedMailIds(database)))
}

/** Those of these rows that have something to pass on, or that something points at. */
export async function knownMail(
  database: PelliwickDB,
  rows: readonly MessageRow[],
  referenced: ReadonlySet<string>
): Promise<KnownMail[]> {
  const insights = await insightsOf(
    database,
    rows.map(({ id }) => id)
  )
  return rows.flatMap((row) => {
    const insight = insights.get(row.id)
    // A Gmail row comes back under its old id, and must not find there what the user has taken off it since.
    const counts = insight || hasMarks(row) || referenced.has(row.id) || row.gmailMessageId !== undefined
    return counts ? [{ row, ...(insight && { insight }) }] : []
  })
}

/**
 * A copy in another folder takes over what it lacks, and all that points at the row that has left. Without one, the
 * next that comes does. Runs in the caller's transaction, once the rows are deleted.
 */
export async function passOn(database: PelliwickDB, known: readonly KnownMail[], now = Date.now()): Promise<void> {
  if (known.length === 0) return
  const { insights, mailMetadata } = database
  await mailMetadata
    .where('leftAt')
    .below(now - REMEMBERED_MS)
    .delete()
  for (const slice of slicesOf(known)) {
    const copies = await cachedCopies(
      database,
      slice.map(({ row }) => row)
    )
    const heirs = slice.flatMap((from, index) => {
      const heir = copies[index]?.[0]
      return heir ? [{ from, heir }] : []
    })
    await give(
      database,
      heirs.map(({ from, heir }) => ({ to: heir.id, from }))
    )
    await remapReferences(
      database,
      heirs.map(({ from, heir }) => ({ source: from.row, target: heir }))
    )
    await mailMetadata.bulkPut(
      slice
        .filter(({ row }, index) => row.gmailMessageId !== undefined || !copies[index]?.length)
        .map((each) => remembered(each, now))
    )
    await insights.bulkDelete(slice.map(({ row }) => row.id))
  }
}

/**
 * Has rows that are new take over what is known of their mail: from copies in other folders, which lose nothing by
 * it, else from what is remembered. Runs in the caller's transaction, once the rows are stored.
 */
export async function inherit(
  database: PelliwickDB,
  rows: readonly MessageRow[],
  hasPendingFlags: (id: string) => boolean = never
): Promise<void> {
  if (rows.length === 0) return
  const { mailMetadata } = database
  const fresh = rows.toSorted(byUid)
  const cached = await cachedCopies(database, fresh)
  const held = await heldCopies(database, fresh)
  const left = await rememberedCopies(database, fresh)
  const insights = await insightsOf(
    database,
    [...cached, ...held].flat().map(({ id }) => id)
  )

  const gifts: Gift[] = []
  const replaced: ReplacedRow[] = []
  const inherited = new Set<string>()
  for (const [index, target] of fresh.entries()) {
    const present = [...(cached[index] ?? []), ...(held[index] ?? [])]
    for (const row of present) {
      const insight = insights.get(row.id)
      const flags = row.gmailMessageId !== undefined && hasPendingFlags(row.id) ? row.flags : undefined
      if (insight || flags || hasMarks(row)) {
        gifts.push({ to: target.id, from: { row, ...(insight && { insight }) }, ...(flags && { flags }) })
      }
    }
    // A move that can still be undone brings its row back with all that points at it.
    const gone = (left[index] ?? []).filter(({ id }) => !present.some((row) => row.id === id))
    // Two from one folder were two mails, and each has a copy of its own. Servers move them in order.
    const own = Map.groupBy(
      gone.filter(({ id }) => !inherited.has(id)),
      ({ row }) => row.folder
    )
    for (const [from] of own.values()) {
      if (!from) continue
      if (present.length === 0) gifts.push({ to: target.id, from })
      replaced.push({ source: from.row, target })
      // Gmail's stay until the message is deleted, as its rows come back under their old ids.
      if (from.row.gmailMessageId === undefined) inherited.add(from.id)
    }
  }
  await give(database, gifts)
  await remapReferences(database, replaced)
  await mailMetadata.bulkDelete([...inherited])
}

/** A cached row of this mail in another folder. */
export async function presentCopy(database: PelliwickDB, mail: MessageRow): Promise<MessageRow | undefined> {
  return (await cachedCopies(database, [mail]))[0]?.[0]
}

/** The other cached rows of each of these mails. Two alike in one folder are two mails. */
async function cachedCopies({ messages }: PelliwickDB, mails: readonly MessageRow[]): Promise<MessageRow[][]> {
  const ofImap = mails.filter(({ gmailMessageId }) => gmailMessageId === undefined)
  const own = new Set(mails.map(({ id }) => id))
  const named = await namesakes(
    messages,
    'messageId',
    ofImap.map(({ messageId }) => messageId),
    own
  )
  const found = await Promise.all(
    mails.map((mail) =>
      mail.gmailMessageId === undefined
        ? (named[ofImap.indexOf(mail)] ?? [])
        : messages.where('[accountId+gmailMessageId]').equals([mail.accountId, mail.gmailMessageId]).toArray()
    )
  )
  return found.map((rows, index) =>
    rows.filter((row) => isCopy(row, mails[index]) && row.folder !== mails[index]?.folder)
  )
}

/** Those that a move has taken away and an undo may bring back. */
async function heldCopies({ heldMoves }: PelliwickDB, mails: readonly MessageRow[]): Promise<MessageRow[][]> {
  const found = await namesakes(heldMoves, '[accountId+row.messageId]', mails.map(accountAndName))
  return found.map((moves, index) => moves.map(({ row }) => row).filter((row) => isCopy(row, mails[index])))
}

async function rememberedCopies(
  { mailMetadata }: PelliwickDB,
  mails: readonly MessageRow[]
): Promise<MailMetadata[][]> {
  const found = await namesakes(mailMetadata, '[accountId+messageId]', mails.map(accountAndName))
  return found.map((entries, index) =>
    entries.filter(({ row }) => isCopy(row, mails[index])).sort((one, other) => byUid(one.row, other.row))
  )
}

function accountAndName({ accountId, messageId }: MessageRow): [string, string] {
  return [accountId, messageId]
}

function byUid(one: MessageRow, other: MessageRow): number {
  return one.uid - other.uid
}

/**
 * For each of these names what may bear it, but for the records with the `known` keys. Most mails have no namesake:
 * one search for all of them tells that many times faster than one for each.
 */
async function namesakes<Entry, Key, Inserted>(
  table: Table<Entry, Key, Inserted>,
  index: string,
  names: readonly (string | [string, string])[],
  known: ReadonlySet<Key> = new Set()
): Promise<Entry[][]> {
  const most = 2 * names.length
  const keys = await table
    .where(index)
    .anyOf(names)
    .limit(most + 1)
    .primaryKeys()
  if (keys.length > most) {
    return Promise.all(names.map((name) => table.where(index).equals(name).limit(MAX_NAMESAKES).toArray()))
  }
  const found = (await table.bulkGet(keys.filter((key) => !known.has(key)))).filter((entry) => entry !== undefined)
  return names.map(() => found)
}

function isCopy(row: MessageRow, mail: MessageRow | undefined): boolean {
  return mail !== undefined && isSameMail(row, mail)
}

async function insightsOf(
  { insights }: PelliwickDB,
  ids: readonly string[]
): Promise<ReadonlyMap<string, StoredInsight>> {
  return new Map((await readKeys(insights, ids)).map((insight) => [insight.mailId, insight]))
}

async function give(database: PelliwickDB, gifts: readonly Gift[]): Promise<void> {
  if (gifts.length === 0) return
  const ids = [...new Set(gifts.map(({ to }) => to))]
  const rows = new Map((await database.messages.bulkGet(ids)).flatMap((row) => (row ? [[row.id, row]] : [])))
  const insights = new Map(await insightsOf(database, ids))
  const taken = new Map<string, StoredInsight>()
  for (const { to, from, flags } of gifts) {
    const row = rows.get(to)
    // It came and went within one answer.
    if (!row) continue
    const better = betterInsight(from.insight, insights.get(to))
    if (better) {
      insights.set(to, better)
      taken.set(to, { ...better, mailId: to })
    }
    const insight = insights.get(to)
    const category = insight?.source === 'claude' ? categorizeMail(row, insight.category) : row.category
    rows.set(to, { ...withMarksOf(row, from.row, flags), category })
  }
  await database.insights.bulkPut([...taken.values()])
  // Also where only the summary is new: who shows summaries follows the rows.
  await database.messages.bulkPut([...rows.values()])
}

/** The other one, if it says more than one's own. */
function betterInsight(other: StoredInsight | undefined, own: StoredInsight | undefined): StoredInsight | undefined {
  return !own || (own.source === 'heuristic' && other?.source === 'claude') ? other : undefined
}

function hasMarks({ labels, discoveredLabels, snoozeUntil, pinnedAt, calendar, flags }: MessageRow): boolean {
  const marked = discoveredLabels !== undefined || snoozeUntil !== undefined || pinnedAt !== undefined
  const answeredInvite = calendar !== undefined && calendar.status !== 'needs-action'
  // The Gmail API knows no "answered", and an account that is read over IMAP may change to it.
  return labels.length > 0 || marked || answeredInvite || flags.answered
}

/** The row with what it lacks. Its flags are the server's, as far as that has them. */
function withMarksOf(row: MessageRow, other: MessageRow, flags = row.flags): MessageRow {
  const { discoveredLabels, snoozeUntil, pinnedAt } = other
  const { labels, calendar, gmailMessageId } = row
  const unanswered = calendar?.status === 'needs-action' && other.calendar
  return {
    // Filing a mail ends its snooze: who puts it back into the inbox wants to see it there.
    ...(snoozeUntil !== undefined && row.folder === other.folder && { snoozeUntil }),
    ...(pinnedAt !== undefined && { pinnedAt }),
    ...(labels.length === 0 && discoveredLabels && { discoveredLabels }),
    ...row,
    ...(labels.length === 0 && { labels: other.labels }),
    ...(unanswered && { calendar: { ...calendar, status: unanswered.status } }),
    ...(gmailMessageId !== undefined && {
      flags: { ...flags, answered: row.flags.answered || other.flags.answered }
    })
  }
}

function remembered({ row, insight }: KnownMail, leftAt: number): MailMetadata {
  const { id, accountId, messageId, gmailMessageId } = row
  return {
    id,
    accountId,
    messageId,
    ...(gmailMessageId === undefined ? { leftAt } : { gmailMessageId }),
    row,
    ...(insight && { insight })
  }
}
