/*
 * Merges one answer from Gmail about a folder into the database and moves the folder's checkpoint
 * on. Fetched messages are stored first, then label news is applied to the cached rows, then
 * messages that Gmail has deleted are forgotten. What the user has changed in the meantime wins:
 * such messages are passed over and noted in the checkpoint for a later recheck. The caller gets
 * the fresh messages that still belong to the folder.
 */
import type { GmailLabelUpdate, SyncResult } from '../../bridge/mail.ts'
import { gmailFolderContains } from '../../shared/gmail-labels.ts'
import { makeGmailMailId } from '../../shared/mail-ids.ts'
import type { PelliwickDB } from './database.ts'
import { withLabelChange, withLabelUpdate } from './gmail-row-labels.ts'
import type { SyncMergeOptions } from './merge-options.ts'
import { never } from './merge-options.ts'
import type { StoredMessage } from './message-row.ts'
import { deleteMessages } from './messages.ts'
import { withMissing } from './missing-mail.ts'
import { copyTables, inherit } from './next-copy.ts'
import { compareWithListing, refileGmailRows } from './refile-gmail-rows.ts'
import { retireImapCopies } from './retire-imap-copies.ts'
import { storeFetched } from './store-fetched.ts'
import { type GmailCheckpoint, isGmailCheckpoint, withRechecks } from './sync-state.ts'

type GmailSyncResult = SyncResult & { readonly gmailHistoryId: string }

export async function mergeGmailResult(
  database: PelliwickDB,
  result: GmailSyncResult,
  { hasPendingFlags = never, movedAway = never, gmailFlagScanId }: SyncMergeOptions
): Promise<StoredMessage[]> {
  const { accountId, folder, gmailDeletedMessageIds = [] } = result
  const { syncStates } = database
  // Rows and checkpoint are written together or not at all, so the stored gmailHistoryId can't run
  // ahead of the rows. Waiting in here for anything but the database would let IndexedDB end the
  // transaction early.
  return database.transaction('rw', [...copyTables(database), syncStates], async () => {
    const state = await syncStates.get([accountId, folder])
    // A state that is no Gmail checkpoint counts as none: the IMAP copies are retired before
    // anything is stored, and the checkpoint starts at generation 1.
    const previous = state && isGmailCheckpoint(state) ? state : undefined
    if (!previous) await retireImapCopies(database, accountId, folder, state !== undefined)

    // Stored again, these would turn up in the folder that the user has just moved them out of.
    const fetched = result.messages.filter(({ id }) => !movedAway(id))
    const fresh = await storeFetched(database, fetched, hasPendingFlags)
    const refiledIds = await refile(database, result, hasPendingFlags)
    await inherit(database, fresh, hasPendingFlags)
    // This comes last, because the steps before may have stored or remembered something of the
    // same message.
    for (const id of gmailDeletedMessageIds) await forgetGmailMessage(database, accountId, id)

    // The answer told of these, but local changes kept it from being applied in this folder.
    // Without a note the news would be lost, as the new history id is already past it.
    const passedOver = [...refiledIds, ...gmailDeletedMessageIds].filter((gmailMessageId) => {
      const id = makeGmailMailId(accountId, folder, gmailMessageId)
      return hasPendingFlags(id) || movedAway(id)
    })
    const open = await openRechecks(database, result, previous, movedAway)
    const next = withRechecks(nextCheckpoint(result, previous, gmailFlagScanId), [...open, ...passedOver])
    const isNews = () => result.gmailPageToken === undefined
    await syncStates.put(await withMissing(database, next, result, previous?.missing, isNews))
    // One answer can bring a message and also tell that it was deleted or has lost the folder's
    // label. Such a message is not reported as new.
    return fresh.filter(
      ({ gmailMessageId, gmailLabelIds }) =>
        gmailMessageId !== undefined &&
        !gmailDeletedMessageIds.includes(gmailMessageId) &&
        gmailFolderContains(folder, gmailLabelIds ?? [])
    )
  })
}

/** One for each message that the answer tells anything of. */
function labelUpdates({ messages, gmailLabelUpdates = [] }: GmailSyncResult): ReadonlyMap<string, GmailLabelUpdate> {
  const updates = new Map(gmailLabelUpdates.map((update) => [update.gmailMessageId, update]))
  for (const { gmailMessageId, gmailLabelIds, flags, receivedAt } of messages) {
    // An explicit update beats the labels that came with the message: with ['STARRED'] in the
    // update and ['INBOX'] in the message, STARRED holds. A message without label ids tells
    // nothing.
    if (gmailMessageId === undefined || !gmailLabelIds || updates.has(gmailMessageId)) continue
    const received = receivedAt === undefined ? {} : { receivedAt }
    updates.set(gmailMessageId, { gmailMessageId, gmailLabelIds, flags, ...received })
  }
  return updates
}

/** Applies what the answer tells of labels; what was read last holds. Answers the messages that it tells of. */
async function refile(
  database: PelliwickDB,
  result: GmailSyncResult,
  hasPendingFlags: (id: string) => boolean
): Promise<readonly string[]> {
  const { gmailListing, gmailLabelChanges = [] } = result
  const compared = gmailListing && (await compareWithListing(database, result, gmailListing))
  const changes = new Map(gmailLabelChanges.map((change) => [change.gmailMessageId, change]))
  const updates = labelUpdates(result)
  const ids = [...new Set([...(compared?.ids ?? []), ...changes.keys(), ...updates.keys()])]
  await refileGmailRows(database, result.accountId, ids, (row) => {
    const { id, gmailMessageId = '' } = row
    // Asked for each row, as the copies of one message in several folders have ids of their own.
    // After that a full update goes before a change, and a change before the comparison with the
    // listing.
    if (hasPendingFlags(id)) return row
    const [update, change] = [updates.get(gmailMessageId), changes.get(gmailMessageId)]
    if (update) return withLabelUpdate(row, update)
    if (change) return withLabelChange(row, change)
    return compared ? compared.relabel(row) : row
  })
  // Also has the messages whose rows were left as they are, so that the caller can find those it
  // has to recheck.
  return ids
}

/** Those that the answer is silent on, unless they have left the folder for good. */
async function openRechecks(
  { messages }: PelliwickDB,
  result: GmailSyncResult,
  previous: GmailCheckpoint | undefined,
  movedAway: (id: string) => boolean
): Promise<string[]> {
  const answered = labelUpdates(result)
  const open = previous?.gmailRecheckIds?.filter((id) => !answered.has(id)) ?? []
  const mailIds = open.map((id) => makeGmailMailId(result.accountId, result.folder, id))
  const rows = await messages.bulkGet(mailIds)
  // The rows are read after refiling and deleting, and bulkGet keeps the order of the ids, so the
  // index fits both lists. A message without a row stays open only if the user moved it away.
  return open.filter((_, index) => rows[index] !== undefined || movedAway(mailIds[index] ?? ''))
}

/** Gmail has deleted it for good, so nothing will come back for what was remembered of it. */
async function forgetGmailMessage(database: PelliwickDB, accountId: string, gmailMessageId: string): Promise<void> {
  // The query runs anew at each use, so it also finds entries written while the messages are
  // deleted. The insights have to go before the last line, which removes the entries that their
  // ids come from.
  const remembered = database.mailMetadata.where('[accountId+gmailMessageId]').equals([accountId, gmailMessageId])
  const ids = await database.messages
    .where('[accountId+gmailMessageId]')
    .equals([accountId, gmailMessageId])
    .primaryKeys()
  await deleteMessages(database, ids)
  await database.insights.bulkDelete([...ids, ...(await remembered.primaryKeys())])
  await remembered.delete()
}

/**
 * Builds the checkpoint from scratch: a field of the previous one lasts only if it is carried over
 * here or, like the rechecks and the missing mail, by the caller.
 */
function nextCheckpoint(
  result: GmailSyncResult,
  previous: GmailCheckpoint | undefined,
  scanned: string | undefined
): GmailCheckpoint {
  const { accountId, folder, gmailHistoryId, gmailPageToken, reset } = result
  // The mere presence of the token, even empty, says that the listing of older mail began anew.
  const fresh = gmailPageToken !== undefined || reset || previous?.gmailHistoryId === undefined
  // An empty token gives no page token and exhausted = true; 'page 2' is kept and gives false.
  // Without a token, a reset or a first sync, both stay as they were, and so does the generation.
  const pageToken = fresh ? gmailPageToken || undefined : previous.gmailPageToken
  const exhausted = fresh ? pageToken === undefined : previous.olderExhausted
  const gmailFlagScanId = scanned ?? previous?.gmailFlagScanId
  const gmailScannedAt = fresh || scanned !== undefined ? Date.now() : previous.gmailScannedAt
  return {
    accountId,
    folder,
    uidValidity: 0,
    highestUid: 0,
    mailTransport: 'gmail-api',
    gmailHistoryId,
    gmailGeneration: (previous?.gmailGeneration ?? 0) + (fresh ? 1 : 0),
    ...(pageToken !== undefined && { gmailPageToken: pageToken }),
    ...(exhausted !== undefined && { olderExhausted: exhausted }),
    ...(gmailFlagScanId !== undefined && { gmailFlagScanId }),
    ...(gmailScannedAt !== undefined && { gmailScannedAt }),
    lastSyncAt: Date.now()
  }
}
