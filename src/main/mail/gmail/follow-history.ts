import type { SyncResult } from '../../../bridge/mail.ts'
import { type HistoryRecord, historySchema } from './api-schemas.ts'
import type { HistoryCursor } from './cursors.ts'
import { type Downloaded, downloadMessages, hasRoom, NOTHING_DOWNLOADED } from './download-messages.ts'
import { isHttpError } from './gmail-errors.ts'
import { KEEP_FREE } from './gmail-quota.ts'
import type { GmailSession } from './gmail-session.ts'
import { type HistoryChanges, historyChanges } from './history-changes.ts'
import { syncResult } from './sync-result.ts'

const HISTORY_RECORDS_PER_PAGE = 500

/** Beyond either, reading the folder anew is less work than following its changes. */
const MAX_HISTORY_PAGES = 100
const MAX_DOWNLOADS = 5000

/** Few, as the next step looks for new mail again. */
const REFILED_PER_STEP = 12
/** What must have come free for another round of downloads to be worth a sync. */
const ROUND_UNITS = 1200

/**
 * All changes of labels since the cursor, and the next of the messages that have to be downloaded. Nothing when the
 * changes can't be followed from there.
 */
export async function followHistory(session: GmailSession, cursor: HistoryCursor): Promise<SyncResult | undefined> {
  const history = await readHistory(session, cursor.historyId)
  if (!history) return undefined
  const changes = historyChanges(history.records, cursor.folder, cursor)
  if (changes.arrivedIds.length + changes.refiledIds.length > MAX_DOWNLOADS) return undefined

  const { downloaded, ...left } = await downloadNext(session, cursor.folder, changes)
  const anyLeft = left.arrivedIds.length + left.refiledIds.length > 0
  const keepFree = keepFreeFor(left)
  return {
    ...syncResult({ ...cursor, ...left, historyId: history.historyId }, downloaded, changes.deletedIds),
    gmailLabelChanges: changes.labelChanges,
    gmailHasMoreChanges: anyLeft && !downloaded.cutShort && hasRoom(session, keepFree),
    ...(anyLeft && { resumeInMs: Math.ceil(session.delayFor(keepFree + ROUND_UNITS)) })
  }
}

/** New mail goes first and alone, so that it shows at once. */
async function downloadNext(
  session: GmailSession,
  folder: string,
  { arrivedIds, refiledIds }: HistoryChanges
): Promise<Pick<HistoryCursor, 'arrivedIds' | 'refiledIds'> & { readonly downloaded: Downloaded }> {
  const anyArrived = arrivedIds.length > 0
  const keepFree = keepFreeFor({ arrivedIds, refiledIds })
  // Only the inbox's new mail is worth the last units, and a wait in the queue.
  if (!hasRoom(session, keepFree) && !(anyArrived && folder === 'INBOX')) {
    return { downloaded: NOTHING_DOWNLOADED, arrivedIds, refiledIds }
  }
  const next = anyArrived
    ? { ids: arrivedIds, limit: session.limits.maxIncremental }
    : { ids: refiledIds, limit: REFILED_PER_STEP, givesWay: true }
  const downloaded = await downloadMessages(session, { folder, keepFree, ...next })
  const left = [...downloaded.pendingIds]
  return anyArrived ? { downloaded, arrivedIds: left, refiledIds } : { downloaded, arrivedIds, refiledIds: left }
}

/** A few that changed folders were probably moved just now, by someone who looks for them there. */
function keepFreeFor({ arrivedIds, refiledIds }: Pick<HistoryCursor, 'arrivedIds' | 'refiledIds'>): number {
  if (arrivedIds.length > 0) return KEEP_FREE.newMail
  return refiledIds.length <= REFILED_PER_STEP ? KEEP_FREE.listing : KEEP_FREE.catchingUp
}

interface History {
  readonly records: readonly HistoryRecord[]
  /** Where it ends. */
  readonly historyId: string
}

async function readHistory(session: GmailSession, startHistoryId: string): Promise<History | undefined> {
  const records: HistoryRecord[] = []
  let pageToken: string | undefined
  for (let pages = 0; pages < MAX_HISTORY_PAGES; pages++) {
    const query = new URLSearchParams({
      startHistoryId,
      maxResults: String(HISTORY_RECORDS_PER_PAGE),
      ...(pageToken && { pageToken })
    })
    const page = await session.get(historySchema, `/history?${query}`).catch((error: unknown) => {
      // The position is too old, or the page's token is no longer taken.
      if (isHttpError(error, 404) || (pages > 0 && isHttpError(error, 400))) return undefined
      throw error
    })
    if (!page) return undefined
    records.push(...page.history)
    pageToken = page.nextPageToken
    if (!pageToken) return { records, historyId: page.historyId }
  }
  return undefined
}
