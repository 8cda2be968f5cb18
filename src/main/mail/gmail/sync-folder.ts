import type { GmailLabelUpdate, SyncRequest, SyncResult } from '../../../bridge/mail.ts'
import { MAX_RECONCILED } from '../limits.ts'
import { type HistoryRecord, historySchema, profileSchema } from './api-schemas.ts'
import { decodeCursor, encodeCursor, type HistoryCursor, historyCursorSchema } from './cursors.ts'
import { type Downloaded, downloadMessages } from './download-messages.ts'
import { isHttpError } from './gmail-errors.ts'
import type { GmailSession } from './gmail-session.ts'
import { labelOnlyChanges } from './label-only-changes.ts'
import { labelUpdate } from './label-updates.ts'
import { listMessages } from './list-messages.ts'
import { markOldMailRead } from './mark-old-mail-read.ts'
import { parallelMap } from './parallel-map.ts'
import { readMetadata, unlessGone } from './read-message.ts'

const HISTORY_RECORDS_PER_PAGE = 100

/** Beyond this, reading the folder anew is less work than following its changes. */
const MAX_CHANGES = 5000

/** Brings the page's copy of a folder up to date: from the mailbox's history, or from the start. */
export async function syncFolder(session: GmailSession, request: SyncRequest): Promise<SyncResult> {
  const { accountId, folder, gmailHistoryId, markReadBefore, reconcileGmailMessageIds = [] } = request
  if (folder === 'INBOX' && markReadBefore !== undefined && gmailHistoryId === undefined) {
    await markOldMailRead(session, markReadBefore)
  }
  const cursor = decodeCursor('history', gmailHistoryId, historyCursorSchema)
  const usable = cursor?.accountId === accountId && cursor.folder === folder ? cursor : undefined
  const changes = usable && (await followHistory(session, usable))
  const result = changes ?? (await listAnew(session, request, gmailHistoryId !== undefined))
  return withReconciled(result, await reconcile(session, reconcileGmailMessageIds))
}

async function listAnew(session: GmailSession, request: SyncRequest, reset: boolean): Promise<SyncResult> {
  const { accountId, folder, limit } = request
  // Read first: what changes while the listing downloads is found by the next sync.
  const { historyId } = await session.get(profileSchema, '/profile')
  const page = await listMessages(session, folder, limit)
  const downloaded = await downloadMessages(session, { folder, ids: page.messages.map(({ id }) => id) })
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
    ...syncResult(freshCursor(accountId, folder, historyId), downloaded),
    reset,
    // Present even when empty: that is how the page knows that a new listing began.
    gmailPageToken: hasMore ? encodeCursor('page', older) : ''
  }
}

/** The next changes of the mailbox; nothing when they can't be followed from where the cursor stands. */
async function followHistory(session: GmailSession, cursor: HistoryCursor): Promise<SyncResult | undefined> {
  const step = cursor.pendingIds.length > 0 ? { cursor, deletedIds: [] } : await readHistory(session, cursor)
  if (!step) return undefined
  const { accountId, folder, historyId, nextHistoryId = historyId, pageToken } = step.cursor
  const labelOnlyIds = new Set(step.cursor.labelOnlyIds)
  const downloaded = await downloadMessages(session, {
    folder,
    ids: step.cursor.pendingIds,
    limit: session.limits.maxIncremental,
    labelOnlyIds
  })
  const pendingIds = [...downloaded.pendingIds]
  const hasMore = pendingIds.length > 0 || Boolean(pageToken)
  const next = hasMore
    ? { ...step.cursor, pendingIds, labelOnlyIds: pendingIds.filter((id) => labelOnlyIds.has(id)) }
    : freshCursor(accountId, folder, nextHistoryId)
  return {
    ...syncResult(next, downloaded, step.deletedIds),
    gmailHasMoreChanges: hasMore
  }
}

interface HistoryStep {
  readonly cursor: HistoryCursor
  readonly deletedIds: readonly string[]
}

async function readHistory(session: GmailSession, cursor: HistoryCursor): Promise<HistoryStep | undefined> {
  const query = new URLSearchParams({
    startHistoryId: cursor.historyId,
    maxResults: String(HISTORY_RECORDS_PER_PAGE),
    ...(cursor.pageToken && { pageToken: cursor.pageToken })
  })
  const page = await session.get(historySchema, `/history?${query}`).catch((error: unknown) => {
    // The position is too old, or the page's token is no longer taken.
    if (isHttpError(error, 404) || (cursor.pageToken && isHttpError(error, 400))) return undefined
    throw error
  })
  if (!page) return undefined

  const deletedIds = new Set(page.history.flatMap(({ messagesDeleted }) => messagesDeleted.map(idOf)))
  const changedIds = [...new Set(page.history.flatMap(changedMessages))].filter((id) => !deletedIds.has(id))
  if (changedIds.length > MAX_CHANGES) return undefined
  const labelOnly = labelOnlyChanges(page.history, cursor.folder)
  const { pageToken: _done, ...rest } = cursor
  return {
    cursor: {
      ...rest,
      pendingIds: changedIds,
      labelOnlyIds: changedIds.filter((id) => labelOnly.has(id)),
      nextHistoryId: page.historyId,
      ...(page.nextPageToken && { pageToken: page.nextPageToken })
    },
    deletedIds: [...deletedIds]
  }
}

function changedMessages({ messagesAdded, labelsAdded, labelsRemoved }: HistoryRecord): string[] {
  return [...messagesAdded, ...labelsAdded, ...labelsRemoved].map(idOf)
}

function idOf({ message }: { readonly message: { readonly id: string } }): string {
  return message.id
}

function freshCursor(accountId: string, folder: string, historyId: string): HistoryCursor {
  return { v: 1, accountId, folder, historyId, pendingIds: [], labelOnlyIds: [] }
}

function syncResult(next: HistoryCursor, downloaded: Downloaded, deletedIds: readonly string[] = []): SyncResult {
  return {
    accountId: next.accountId,
    folder: next.folder,
    uidValidity: 0,
    highestUid: 0,
    reset: false,
    messages: downloaded.messages,
    flagUpdates: [],
    vanishedUids: [],
    gmailHistoryId: encodeCursor('history', next),
    gmailLabelUpdates: downloaded.labelUpdates,
    gmailDeletedMessageIds: [...new Set([...deletedIds, ...downloaded.deletedIds])]
  }
}

interface Reconciled {
  readonly updates: readonly GmailLabelUpdate[]
  readonly deletedIds: readonly string[]
}

/** Reads the labels of messages that the page has, in case it missed a change. */
async function reconcile(session: GmailSession, requested: readonly string[]): Promise<Reconciled> {
  const ids = [...new Set(requested)].slice(0, MAX_RECONCILED)
  const found = await parallelMap(ids, (id) => unlessGone(readMetadata(session, id)))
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
