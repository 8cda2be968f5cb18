/*
 * Goes one step back through a folder's mail. The cursor holds ids that are yet to be downloaded
 * and the token of the next listing, and Gmail is asked for a listing only when no ids are left.
 * What downloadMessages doesn't get to goes into the next cursor.
 */
import type { FetchOlderRequest, FetchOlderResult } from '../../../bridge/mail.ts'
import { decodeCursor, encodeCursor, type PageCursor, pageCursorSchema } from './cursors.ts'
import { downloadMessages } from './download-messages.ts'
import { isHttpError } from './gmail-errors.ts'
import { KEEP_FREE } from './gmail-quota.ts'
import type { GmailSession } from './gmail-session.ts'
import { listMessages } from './list-messages.ts'

const IDLE_PAGE_SIZE = 25

/** One step further into the past of a folder. */
export async function fetchOlder(session: GmailSession, request: FetchOlderRequest): Promise<FetchOlderResult> {
  const { accountId, folder, gmailPageToken, limit, dateRange, idle } = request
  const startAgain = { ...emptyPage(request), reset: true }

  const sent = decodeCursor('page', gmailPageToken, pageCursorSchema)
  if (gmailPageToken !== undefined && (!sent || !continues(sent, request))) return startAgain
  const fresh: PageCursor = { v: 1, accountId, folder, ...dateRange, pendingIds: [] }
  const cursor = sent ?? fresh

  let step = cursor
  if (cursor.pendingIds.length === 0) {
    // A 400 or 404 restarts the walk only if the page sent a cursor that may be outdated. On a
    // first request it is thrown.
    const page = await listMessages(session, folder, limit, cursor.pageToken).catch((error: unknown) => {
      if (sent && isHttpError(error, 400, 404)) return undefined
      throw error
    })
    if (!page) return startAgain
    // The used token has to go: the last listing brings no new one, and with the old one still in
    // place it would be listed over and over.
    const { pageToken: _done, ...rest } = cursor
    const pendingIds = page.messages.map(({ id }) => id)
    step = { ...rest, pendingIds, ...(page.nextPageToken && { pageToken: page.nextPageToken }) }
  }

  const { messages, missed, pendingIds } = await downloadMessages(session, {
    folder,
    ids: step.pendingIds,
    dateRange,
    keepFree: KEEP_FREE.listing,
    ...(idle && { limit: IDLE_PAGE_SIZE, givesWay: true })
  })
  // A step may bring no messages, as when all are out of range, and still not be the last.
  const exhausted = pendingIds.length === 0 && !step.pageToken
  return {
    ...emptyPage(request),
    messages,
    missed,
    exhausted,
    ...(!exhausted && { gmailPageToken: encodeCursor('page', { ...step, pendingIds: [...pendingIds] }) })
  }
}

export function emptyPage({ accountId, folder }: FetchOlderRequest): FetchOlderResult {
  return { accountId, folder, uidValidity: 0, oldestUid: 0, messages: [], exhausted: false, reset: false }
}

/** A walk goes on only in its own folder and range. */
function continues(cursor: PageCursor, { accountId, folder, dateRange }: FetchOlderRequest): boolean {
  return (
    cursor.accountId === accountId &&
    cursor.folder === folder &&
    cursor.since === dateRange?.since &&
    cursor.before === dateRange?.before
  )
}
