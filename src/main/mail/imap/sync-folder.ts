import type { ImapFlow } from 'imapflow'
import type { FlagUpdate, SyncRequest, SyncResult } from '../../../bridge/mail.ts'
import { countUids, formatUids, holdsUid, newestUids, oldestUids } from '../../../shared/uid-set.ts'
import { DEFAULT_PAGE_SIZE, MAX_PAGE_SIZE, MAX_RECONCILED, type SyncLimits } from '../limits.ts'
import { toMailFlags } from '../message/flags.ts'
import { type DownloadItem, downloadMessages } from './download-messages.ts'
import { fetchNamed } from './fetch-messages.ts'
import { fetchSizes } from './fetch-sizes.ts'
import { FolderLine } from './folder-line.ts'
import { type ImapSession, withRefreshedFolder } from './imap-session.ts'
import { markOldMailRead } from './mark-old-mail-read.ts'
import { type KnownUids, searchDownwards, searchUids } from './search-uids.ts'

/** The newest known messages, whose flags every sync reports. */
const FLAG_WINDOW = 200
/** How far below the cursor missing messages are looked for. */
const VANISHED_SPAN = 1000

/** What a folder has to tell a page that holds its messages up to a certain one, or none at all. */
export function syncFolder(session: ImapSession, request: SyncRequest, limits: SyncLimits): Promise<SyncResult> {
  return withRefreshedFolder(session, request.folder, async (mailbox) => {
    const { accountId, folder, markReadBefore } = request
    const uidValidity = Number(mailbox.uidValidity)
    if (folder === 'INBOX' && markReadBefore !== undefined && !request.sinceUid) {
      await markOldMailRead(session.client, markReadBefore)
    }
    const reset = request.uidValidity !== undefined && request.uidValidity !== uidValidity
    const sinceUid = reset ? 0 : (request.sinceUid ?? 0)
    const line = new FolderLine(session, folder, uidValidity)
    const { pending, ...changes } =
      sinceUid > 0
        ? await planIncremental(line, sinceUid, limits.maxIncremental, request.reconcileUids ?? [])
        : await planFull(line, clampLimit(request.limit))
    const { lastUid = 0, ...fresh } = await downloadMessages(line, pending, limits.byteBudget)
    const again = ((!reset && request.missedIds) || []).map((id) => ({ uid: Number(id) }))
    const late = await downloadMessages(line, again, limits.byteBudget)
    const resumeInMs = fresh.resumeInMs ?? late.resumeInMs
    return {
      accountId,
      folder,
      uidValidity,
      // What was not dealt with comes with the next sync or, below a first copy, as older mail.
      highestUid: sinceUid > 0 ? Math.max(sinceUid, lastUid) : (pending[0]?.uid ?? 0),
      reset,
      messages: [...fresh.messages, ...late.messages],
      missed: [...fresh.missed, ...late.missed],
      ...(resumeInMs !== undefined && { resumeInMs }),
      ...changes
    }
  })
}

export function clampLimit(limit = DEFAULT_PAGE_SIZE): number {
  return Math.min(Math.max(Math.trunc(limit), 1), MAX_PAGE_SIZE)
}

interface SyncPlan extends Pick<SyncResult, 'flagUpdates' | 'vanishedUids' | 'presentUids' | 'reconciledFlags'> {
  /** Away from what the page holds, so that an interrupted download leaves no gap: a first copy begins at the top. */
  readonly pending: readonly DownloadItem[]
}

async function planFull(line: FolderLine, limit: number): Promise<SyncPlan> {
  const newest = newestUids(await searchUids(await line.open(), '1:*'), limit).reverse()
  return { pending: await fetchSizes(line, newest), flagUpdates: [], vanishedUids: [] }
}

async function planIncremental(
  line: FolderLine,
  sinceUid: number,
  maxNew: number,
  reconcileUids: readonly number[]
): Promise<SyncPlan> {
  const client = await line.open()
  const listed = await uidsAround(client, sinceUid)
  const complete = isWholeFolder(client, listed)
  const windowUids = newestUids(listed.uids, FLAG_WINDOW, sinceUid)
  const newUids = oldestUids(listed.uids, maxNew, sinceUid)
  const requestedUids = [...new Set(reconcileUids)].filter((uid) => uid <= sinceUid).slice(0, MAX_RECONCILED)
  const survivingUids = await existing(client, listed, requestedUids)

  // Sizes are asked for new mail only: some servers work them out by reading each message.
  const known = await fetchNamed(client, [...new Set([...windowUids, ...survivingUids])], { flags: true })
  const flags = new Map(known.map(({ uid, flags }) => [uid, flags]))
  const flagUpdates = (uids: readonly number[]): FlagUpdate[] =>
    uids.map((uid) => {
      const current = flags.get(uid)
      return { uid, ...(current && { flags: toMailFlags([...current]) }) }
    })

  return {
    pending: await fetchSizes(line, newUids),
    flagUpdates: flagUpdates(windowUids),
    vanishedUids: findVanished(windowUids, sinceUid),
    ...(complete && { presentUids: listed.uids }),
    ...(requestedUids.length > 0 && { reconciledFlags: { requestedUids, updates: flagUpdates(survivingUids) } })
  }
}

/** The UIDs above the cursor, and those below it down to the end of the flag window at least. */
async function uidsAround(client: ImapFlow, sinceUid: number): Promise<KnownUids> {
  if (client.capabilities.has('ESEARCH')) return { uids: await searchUids(client, '1:*'), from: 1 }
  return searchDownwards(client, sinceUid, FLAG_WINDOW, '*')
}

/** The page deletes what such a list lacks, and some servers cut long answers short: the count must agree. */
function isWholeFolder({ mailbox }: ImapFlow, { uids, from }: KnownUids): boolean {
  return from === 1 && mailbox !== false && countUids(uids) === mailbox.exists
}

async function existing(client: ImapFlow, listed: KnownUids, uids: readonly number[]): Promise<number[]> {
  const unlisted = uids.filter((uid) => uid < listed.from)
  const found = unlisted.length > 0 ? await searchUids(client, formatUids(unlisted)) : []
  return uids.filter((uid) => holdsUid(uid < listed.from ? found : listed.uids, uid))
}

/**
 * The numbers at or below the cursor that no message has any more. The search ends where the flag window
 * does: below it nothing is known, and the page would drop mail that is still there.
 */
export function findVanished(windowUids: readonly number[], sinceUid: number): number[] {
  const start = Math.max(1, sinceUid - VANISHED_SPAN + 1, windowUids[0] ?? 1)
  const present = new Set(windowUids)
  return Array.from({ length: sinceUid - start + 1 }, (_, index) => start + index).filter((uid) => !present.has(uid))
}
