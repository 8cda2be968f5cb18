/*
 * Files a page of older mail into the cache and moves the folder's checkpoint further back. The
 * page is first held against the checkpoint as it stands now; a mismatch ends the work before
 * anything is written. IMAP and Gmail API folders then part ways, since one remembers the oldest
 * UID reached and the other a page token. Both add their rows through addMissing and then write
 * the checkpoint whole.
 */
import type { FetchOlderResult } from '../../bridge/mail.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import type { PelliwickDB } from './database.ts'
import { type MergeOptions, never } from './merge-options.ts'
import type { MessageRow, StoredMessage } from './message-row.ts'
import { putMessages } from './messages.ts'
import { withMissing } from './missing-mail.ts'
import { copyTables, inherit } from './next-copy.ts'
import { type GmailCheckpoint, type ImapCheckpoint, isGmailCheckpoint } from './sync-state.ts'

export interface OlderMergeOptions extends Pick<MergeOptions, 'movedAway'> {
  /** Where the checkpoint of a Gmail API folder stood when the page was asked for. */
  readonly gmailCursor?: { readonly generation: number; readonly pageToken?: string }
}

/**
 * Adds a page of older mail, in one transaction. A message that is cached already keeps its row. Answers what
 * is new: nothing when the folder has been numbered or listed anew since the page was asked for.
 */
export async function applyOlderResult(
  database: PelliwickDB,
  result: FetchOlderResult,
  { movedAway = never, gmailCursor }: OlderMergeOptions = {}
): Promise<StoredMessage[]> {
  const { syncStates } = database
  // The checkpoint is read inside the write transaction, so that no other writer can move it
  // between the checks and the put.
  return database.transaction('rw', [...copyTables(database), syncStates], async () => {
    const checkpoint = await syncStates.get([result.accountId, result.folder])
    if (!checkpoint || result.reset || checkpoint.uidValidity !== result.uidValidity) return []
    // Mail that has been moved away is left out of the rows, yet the checkpoint still advances
    // past its page.
    const fetched = result.messages.filter(({ id }) => !movedAway(id))
    if (!isGmailCheckpoint(checkpoint)) return addImapPage(database, result, checkpoint, fetched)

    const { gmailGeneration = 0, gmailPageToken } = checkpoint
    // A page asked for with token A is dropped if the checkpoint has since gone on to token B, or
    // to another generation. Without a cursor from the caller this check is passed over.
    const restarted =
      gmailCursor && (gmailCursor.generation !== gmailGeneration || gmailCursor.pageToken !== gmailPageToken)
    if (restarted || fetched.some(({ gmailMessageId }) => gmailMessageId === undefined)) return []
    return addGmailPage(database, result, checkpoint, fetched)
  })
}

async function addImapPage(
  database: PelliwickDB,
  result: FetchOlderResult,
  { missing, ...checkpoint }: ImapCheckpoint,
  fetched: readonly MailMessage[]
): Promise<StoredMessage[]> {
  const added = await addMissing(database, fetched)
  const { oldestUid, exhausted } = result
  // The lower UID wins: a checkpoint at 40 and a page down to 21 give 21, and a checkpoint that
  // has none yet takes the page's.
  await database.syncStates.put({
    ...(await withMissing(database, checkpoint, result, missing)),
    oldestUid: Math.min(checkpoint.oldestUid ?? oldestUid, oldestUid),
    olderExhausted: exhausted
  })
  return added
}

/**
 * The old token is taken out of the checkpoint before the rest is spread into the new one.
 * Otherwise a last page, which brings no token, would leave the used one in place.
 */
async function addGmailPage(
  database: PelliwickDB,
  result: FetchOlderResult,
  { gmailPageToken: _previous, missing, ...checkpoint }: GmailCheckpoint,
  fetched: readonly MailMessage[]
): Promise<StoredMessage[]> {
  const added = await addMissing(database, fetched)
  const { gmailPageToken, exhausted } = result
  await database.syncStates.put({
    ...(await withMissing(database, checkpoint, result, missing)),
    ...(gmailPageToken !== undefined && { gmailPageToken }),
    olderExhausted: exhausted
  })
  return added
}

/**
 * The cached rows have to be read before putMessages runs, or the new mail would count as cached
 * too. The lookup keeps the order of the ids and leaves undefined where there is no row, so an
 * index pairs a message with its row.
 */
async function addMissing(database: PelliwickDB, fetched: readonly MailMessage[]): Promise<StoredMessage[]> {
  const cached = await database.messages.bulkGet(fetched.map(({ id }) => id))
  const added = fetched.filter((_, index) => !cached[index])
  await updateCachedReceipts(database, fetched, cached)
  await putMessages(database, added)
  await inherit(database, added)
  return added
}

/** The one thing that an older page may bring up to date in a cached row. */
async function updateCachedReceipts(
  { messages }: PelliwickDB,
  fetched: readonly MailMessage[],
  cached: readonly (MessageRow | undefined)[]
): Promise<void> {
  // Rows are written only where the page brings a time of receipt that differs; a page without one
  // leaves the cached time alone.
  await messages.bulkPut(
    fetched.flatMap(({ receivedAt }, index) => {
      const row = cached[index]
      return row && receivedAt !== undefined && receivedAt !== row.receivedAt ? [{ ...row, receivedAt }] : []
    })
  )
}
