import type { GmailListing } from '../../bridge/mail.ts'
import { gmailFolderContains } from '../../shared/gmail-labels.ts'
import type { PelliwickDB } from './database.ts'
import { labelsOf, withLabelChange } from './gmail-row-labels.ts'
import { rememberMetadata } from './mail-metadata.ts'
import type { MessageRow } from './message-row.ts'
import { deleteMessages } from './messages.ts'
import type { ReplacedRow } from './remap-gmail-references.ts'
import { slicesOf } from './slices.ts'

/** What is to become of a row: itself when nothing changes, null when it leaves whatever its labels say. */
export type Relabel = (row: MessageRow) => MessageRow | null

interface SyncedFolder {
  readonly accountId: string
  readonly folder: string
}

/**
 * Files all rows of these messages by their new labels. Answers the rows that left, each with a copy that stays.
 * Runs in the caller's transaction.
 */
export async function refileGmailRows(
  database: PelliwickDB,
  { accountId, folder }: SyncedFolder,
  gmailMessageIds: readonly string[],
  relabel: Relabel
): Promise<ReplacedRow[]> {
  const replaced: ReplacedRow[] = []
  for (const slice of slicesOf(gmailMessageIds)) {
    const rows = await database.messages
      .where('[accountId+gmailMessageId]')
      .anyOf(slice.map((id) => [accountId, id]))
      .toArray()
    const leaving: MessageRow[] = []
    const changed: MessageRow[] = []
    const survivors = new Map<string | undefined, MessageRow>()
    for (const row of rows) {
      const next = relabel(row)
      if (!next || (next !== row && !gmailFolderContains(row.folder, labelsOf(next)))) {
        leaving.push(row)
        continue
      }
      if (next !== row) changed.push(next)
      if (row.folder === folder || !survivors.has(row.gmailMessageId)) survivors.set(row.gmailMessageId, next)
    }
    await rememberMetadata(database, leaving)
    await deleteMessages(
      database,
      leaving.map(({ id }) => id)
    )
    await database.messages.bulkPut(changed)
    for (const source of leaving) {
      const target = survivors.get(source.gmailMessageId)
      if (target) replaced.push({ source, target })
    }
  }
  return replaced
}

/** The cached messages of a folder that its listing tells otherwise of, and what becomes of their rows. */
export async function compareWithListing(
  { messages }: PelliwickDB,
  { accountId, folder }: SyncedFolder,
  listing: GmailListing
): Promise<{ readonly ids: readonly string[]; readonly relabel: Relabel }> {
  const listed = new Set(listing.ids)
  const labelled = listing.labelled.map(({ labelId, ids }) => ({ labelId, ids: new Set(ids) }))
  const relabel: Relabel = (row) => {
    const { gmailMessageId = '' } = row
    // Other folders follow the history from where they stand themselves.
    if (row.folder !== folder) return row
    if (!listed.has(gmailMessageId)) return null
    const labelsWith = (has: boolean) =>
      labelled.filter(({ ids }) => ids.has(gmailMessageId) === has).map(({ labelId }) => labelId)
    return withLabelChange(row, { addLabelIds: labelsWith(true), removeLabelIds: labelsWith(false) })
  }

  const ids: string[] = []
  const keys = await messages.where('[accountId+folder]').equals([accountId, folder]).primaryKeys()
  for (const slice of slicesOf(keys)) {
    for (const row of await messages.bulkGet(slice)) {
      if (row?.gmailMessageId !== undefined && relabel(row) !== row) ids.push(row.gmailMessageId)
    }
  }
  return { ids, relabel }
}
