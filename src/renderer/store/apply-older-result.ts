import type { FetchOlderResult } from '../../bridge/mail.ts'
import type { MailMessage } from '../../shared/mail-message.ts'
import type { PelliwickDB } from './database.ts'
import { mergeGmailMessage } from './merge-gmail-message.ts'
import { type MergeOptions, never } from './merge-options.ts'
import type { MessageRow, StoredMessage } from './message-row.ts'
import { putMessages } from './messages.ts'
import { withMissing } from './missing-mail.ts'
import { remapGmailReferences } from './remap-gmail-references.ts'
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
  const { messages, bodies, syncStates, insights, mailMetadata, todos, assistantChats, drafts } = database
  const tables = [messages, bodies, syncStates, insights, mailMetadata, todos, assistantChats, drafts]
  return database.transaction('rw', tables, async () => {
    const checkpoint = await syncStates.get([result.accountId, result.folder])
    if (!checkpoint || result.reset || checkpoint.uidValidity !== result.uidValidity) return []
    const fetched = result.messages.filter(({ id }) => !movedAway(id))
    if (!isGmailCheckpoint(checkpoint)) return addImapPage(database, result, checkpoint, fetched)

    const { gmailGeneration = 0, gmailPageToken } = checkpoint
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
  const cached = await database.messages.bulkGet(fetched.map(({ id }) => id))
  const added = fetched.filter((_, index) => !cached[index])
  await updateCachedReceipts(database, fetched, cached)
  await putMessages(database, added)
  const { oldestUid, exhausted } = result
  await database.syncStates.put({
    ...(await withMissing(database, checkpoint, result, missing)),
    oldestUid: Math.min(checkpoint.oldestUid ?? oldestUid, oldestUid),
    olderExhausted: exhausted
  })
  return added
}

async function addGmailPage(
  database: PelliwickDB,
  result: FetchOlderResult,
  { gmailPageToken: _previous, missing, ...checkpoint }: GmailCheckpoint,
  fetched: readonly MailMessage[]
): Promise<StoredMessage[]> {
  const merged = []
  for (const message of fetched) merged.push(await mergeGmailMessage(database, message, never))
  const added = merged.filter(({ isNew }) => isNew).map(({ message }) => message)
  await updateCachedReceipts(database, fetched, await database.messages.bulkGet(fetched.map(({ id }) => id)))
  await putMessages(database, added)
  await remapGmailReferences(
    database,
    merged.flatMap(({ replaced }) => replaced)
  )
  const { gmailPageToken, exhausted } = result
  await database.syncStates.put({
    ...(await withMissing(database, checkpoint, result, missing)),
    ...(gmailPageToken !== undefined && { gmailPageToken }),
    olderExhausted: exhausted
  })
  return added
}

/** The one thing that an older page may bring up to date in a cached row. */
async function updateCachedReceipts(
  { messages }: PelliwickDB,
  fetched: readonly MailMessage[],
  cached: readonly (MessageRow | undefined)[]
): Promise<void> {
  await messages.bulkPut(
    fetched.flatMap(({ receivedAt }, index) => {
      const row = cached[index]
      return row && receivedAt !== undefined && receivedAt !== row.receivedAt ? [{ ...row, receivedAt }] : []
    })
  )
}
