import type { GmailLabelUpdate, SyncResult } from '../../bridge/mail.ts'
import { gmailFolderContains } from '../../shared/gmail-labels.ts'
import { categorizeMail } from './categorize-mail.ts'
import type { PelliwickDB } from './database.ts'
import { rememberMetadata } from './mail-metadata.ts'
import { gmailCopies, mergeGmailMessage } from './merge-gmail-message.ts'
import type { SyncMergeOptions } from './merge-options.ts'
import { never } from './merge-options.ts'
import type { MessageRow, StoredMessage } from './message-row.ts'
import { deleteMessages, putMessages } from './messages.ts'
import { sameFlags } from './patch-messages.ts'
import { type ReplacedRow, remapGmailReferences } from './remap-gmail-references.ts'
import { retireImapCopies } from './retire-imap-copies.ts'
import { type GmailCheckpoint, isGmailCheckpoint } from './sync-state.ts'

type GmailSyncResult = SyncResult & { readonly gmailHistoryId: string }

export async function mergeGmailResult(
  database: PelliwickDB,
  result: GmailSyncResult,
  { hasPendingFlags = never, movedAway = never, gmailFlagScanId }: SyncMergeOptions
): Promise<StoredMessage[]> {
  const { accountId, folder, gmailDeletedMessageIds = [] } = result
  const { messages, bodies, syncStates, insights, mailMetadata, todos, assistantChats, drafts } = database
  const tables = [messages, bodies, syncStates, insights, mailMetadata, todos, assistantChats, drafts]
  return database.transaction('rw', tables, async () => {
    const state = await syncStates.get([accountId, folder])
    const previous = state && isGmailCheckpoint(state) ? state : undefined
    if (!previous) await retireImapCopies(database, accountId, folder, state !== undefined)

    const merged = []
    for (const message of result.messages) {
      if (!movedAway(message.id)) merged.push(await mergeGmailMessage(database, message, hasPendingFlags))
    }
    await putMessages(
      database,
      merged.map(({ message }) => message)
    )

    const replaced = merged.flatMap((each) => each.replaced)
    for (const update of labelUpdates(result)) {
      replaced.push(...(await refile(database, accountId, folder, update, hasPendingFlags)))
    }
    await remapGmailReferences(database, replaced)
    for (const id of gmailDeletedMessageIds) await forgetGmailMessage(database, accountId, id)

    await syncStates.put(nextCheckpoint(result, previous, gmailFlagScanId))
    return merged
      .filter(({ isNew }) => isNew)
      .map(({ message }) => message)
      .filter(
        ({ gmailMessageId, gmailLabelIds }) =>
          gmailMessageId !== undefined &&
          !gmailDeletedMessageIds.includes(gmailMessageId) &&
          gmailFolderContains(folder, gmailLabelIds ?? [])
      )
  })
}

/** One for each message that the answer tells anything of. */
function labelUpdates({ messages, gmailLabelUpdates = [] }: GmailSyncResult): Iterable<GmailLabelUpdate> {
  const updates = new Map(gmailLabelUpdates.map((update) => [update.gmailMessageId, update]))
  for (const { gmailMessageId, gmailLabelIds, flags, receivedAt } of messages) {
    if (gmailMessageId === undefined || !gmailLabelIds || updates.has(gmailMessageId)) continue
    const received = receivedAt === undefined ? {} : { receivedAt }
    updates.set(gmailMessageId, { gmailMessageId, gmailLabelIds, flags, ...received })
  }
  return updates.values()
}

/** Files a message's rows by its present labels. Answers the rows that left, with the one that stays. */
async function refile(
  database: PelliwickDB,
  accountId: string,
  folder: string,
  update: GmailLabelUpdate,
  hasPendingFlags: (id: string) => boolean
): Promise<ReplacedRow[]> {
  const copies = await gmailCopies(database, accountId, update.gmailMessageId)
  const leaves = (row: MessageRow) => !gmailFolderContains(row.folder, update.gmailLabelIds) && !hasPendingFlags(row.id)
  const leaving = copies.filter(leaves)
  const staying = copies.filter((row) => !leaves(row))

  await rememberMetadata(database, leaving)
  await deleteMessages(
    database,
    leaving.map(({ id }) => id)
  )
  const updated = staying.map((row) => withLabels(row, update, hasPendingFlags(row.id)))
  await database.messages.bulkPut(updated.filter((row, index) => row !== staying[index]))

  const survivor = updated.find((row) => row.folder === folder) ?? updated[0]
  return survivor ? leaving.map((source) => ({ source, target: survivor })) : []
}

/** The row itself when the update tells nothing new. */
function withLabels(row: MessageRow, update: GmailLabelUpdate, pending: boolean): MessageRow {
  const receivedAt = update.receivedAt ?? row.receivedAt
  const received = receivedAt === undefined ? {} : { receivedAt }
  if (pending) return receivedAt === row.receivedAt ? row : { ...row, ...received }

  const { gmailLabelIds } = update
  const flags = { ...update.flags, answered: row.flags.answered }
  const category = categorizeMail({ ...row, gmailLabelIds }, row.category)
  const same =
    receivedAt === row.receivedAt &&
    category === row.category &&
    sameFlags(flags, row.flags) &&
    gmailLabelIds.join() === row.gmailLabelIds?.join()
  return same ? row : { ...row, ...received, gmailLabelIds, category, flags }
}

/** Gmail has deleted it for good, so nothing will come back for what was remembered of it. */
async function forgetGmailMessage(database: PelliwickDB, accountId: string, gmailMessageId: string): Promise<void> {
  const remembered = database.mailMetadata.where('[accountId+gmailMessageId]').equals([accountId, gmailMessageId])
  const copies = await gmailCopies(database, accountId, gmailMessageId)
  const ids = copies.map(({ id }) => id)
  await deleteMessages(database, ids)
  await database.insights.bulkDelete([...ids, ...(await remembered.primaryKeys())])
  await remembered.delete()
}

function nextCheckpoint(
  result: GmailSyncResult,
  previous: GmailCheckpoint | undefined,
  scanned: string | undefined
): GmailCheckpoint {
  const { accountId, folder, gmailHistoryId, gmailPageToken, reset } = result
  // The mere presence of the token, even empty, says that the listing of older mail began anew.
  const fresh = gmailPageToken !== undefined || reset || previous?.gmailHistoryId === undefined
  const pageToken = fresh ? gmailPageToken || undefined : previous.gmailPageToken
  const exhausted = fresh ? pageToken === undefined : previous.olderExhausted
  const gmailFlagScanId = scanned ?? previous?.gmailFlagScanId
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
    lastSyncAt: Date.now()
  }
}
