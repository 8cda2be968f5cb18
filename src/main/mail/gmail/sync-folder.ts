import type { GmailLabelUpdate, GmailListing, SyncRequest, SyncResult } from '../../../bridge/mail.ts'
import { MAX_RECONCILED } from '../limits.ts'
import { profileSchema } from './api-schemas.ts'
import { decodeCursor, encodeCursor, historyCursorSchema } from './cursors.ts'
import { downloadMessages } from './download-messages.ts'
import { followHistory } from './follow-history.ts'
import { mayBeMessagesFault } from './gmail-errors.ts'
import { KEEP_FREE } from './gmail-quota.ts'
import type { GmailSession } from './gmail-session.ts'
import { labelUpdate } from './label-updates.ts'
import { listAllIds, listMessages } from './list-messages.ts'
import { markOldMailRead } from './mark-old-mail-read.ts'
import { parallelMap } from './parallel-map.ts'
import { readMetadata, unlessGone } from './read-message.ts'
import { syncResult } from './sync-result.ts'

/** The labels that show on a row of any folder: as its flags, and as whether it counts as archived. */
const COMPARED_LABELS = ['UNREAD', 'STARRED', 'INBOX']

/** Brings the page's copy of a folder up to date: from the mailbox's history, or from the start. */
export async function syncFolder(session: GmailSession, request: SyncRequest): Promise<SyncResult> {
  const {
    accountId,
    folder,
    gmailHistoryId,
    gmailRelist = false,
    markReadBefore,
    reconcileGmailMessageIds = [],
    missedIds = []
  } = request
  if (folder === 'INBOX' && markReadBefore !== undefined && gmailHistoryId === undefined) {
    await markOldMailRead(session, markReadBefore)
  }
  const cursor = decodeCursor('history', gmailHistoryId, historyCursorSchema)
  const usable = cursor?.accountId === accountId && cursor.folder === folder ? cursor : undefined
  const changes = usable && (await followHistory(session, usable))
  const result = changes ?? (await listAnew(session, request, gmailRelist || gmailHistoryId !== undefined))
  const complete = missedIds.length > 0 ? await withMissed(session, result, missedIds) : result
  return withReconciled(complete, await reconcile(session, reconcileGmailMessageIds))
}

/** Asks again for messages that didn't come before. */
async function withMissed(session: GmailSession, result: SyncResult, ids: readonly string[]): Promise<SyncResult> {
  const { folder, messages, missed = [], gmailLabelUpdates = [] } = result
  const late = await downloadMessages(session, { folder, ids, keepFree: KEEP_FREE.catchingUp })
  const accounted = new Set([
    ...late.messages.map(({ gmailMessageId }) => gmailMessageId),
    ...late.missed.map(({ id }) => id),
    ...late.pendingIds
  ])
  const gone = ids.filter((id) => !accounted.has(id)).map((id) => ({ id, reason: 'gone' as const }))
  return {
    ...result,
    messages: [...messages, ...late.messages],
    missed: [...missed, ...late.missed, ...gone],
    gmailLabelUpdates: [...gmailLabelUpdates, ...late.labelUpdates]
  }
}

async function listAnew(session: GmailSession, request: SyncRequest, reset: boolean): Promise<SyncResult> {
  const { accountId, folder, limit } = request
  // Read first: what changes while the listing downloads is found by the next sync.
  const { historyId } = await session.get(profileSchema, '/profile')
  const gmailListing = reset && (await listWhole(session, folder))
  const page = await listMessages(session, folder, limit)
  const ids = page.messages.map(({ id }) => id)
  const downloaded = await downloadMessages(session, { folder, ids, keepFree: KEEP_FREE.listing })
  const { pendingIds } = downloaded
  const hasMore = pendingIds.length > 0 || Boolean(page.nextPageToken)
  const older = {
    v: 1 as const,
    accountId,
    folder,
    pendingIds: [...pendingIds],
    ...(page.nextPageToken && { pageToken: page.nextPageToken })
  }
  return {
    ...syncResult({ v: 1, accountId, folder, historyId, arrivedIds: [], refiledIds: [] }, downloaded),
    reset,
    ...(gmailListing && { gmailListing }),
    // Present even when empty: that is how the page knows that a new listing began.
    gmailPageToken: hasMore ? encodeCursor('page', older) : ''
  }
}

async function listWhole(session: GmailSession, folder: string): Promise<GmailListing> {
  const ids = await listAllIds(session, folder)
  const labelled = await parallelMap(
    COMPARED_LABELS.filter((labelId) => labelId !== folder),
    async (labelId) => ({ labelId, ids: await listAllIds(session, folder, { labelId }) })
  )
  return { ids, labelled }
}

interface Reconciled {
  readonly updates: readonly GmailLabelUpdate[]
  readonly deletedIds: readonly string[]
}

/** Reads the labels of messages that the page has, in case it missed a change. What can't be read now stays unanswered. */
async function reconcile(session: GmailSession, requested: readonly string[]): Promise<Reconciled> {
  const ids = [...new Set(requested)].slice(0, MAX_RECONCILED)
  const found = await parallelMap(ids, async (id) => {
    if (session.delayFor(KEEP_FREE.catchingUp) > 0) return undefined
    return unlessGone(readMetadata(session, id)).catch((error: unknown) => {
      if (mayBeMessagesFault(error)) return undefined
      throw error
    })
  })
  return {
    updates: found.flatMap((message) => (message ? [labelUpdate(message)] : [])),
    deletedIds: ids.filter((_, index) => found[index] === null)
  }
}

/** Where both know a message, what was read last holds. */
function withReconciled(result: SyncResult, { updates, deletedIds }: Reconciled): SyncResult {
  const { gmailLabelUpdates = [], gmailDeletedMessageIds = [] } = result
  const byId = new Map([...gmailLabelUpdates, ...updates].map((update) => [update.gmailMessageId, update]))
  return {
    ...result,
    gmailLabelUpdates: [...byId.values()],
    gmailDeletedMessageIds: [...new Set([...gmailDeletedMessageIds, ...deletedIds])]
  }
}
