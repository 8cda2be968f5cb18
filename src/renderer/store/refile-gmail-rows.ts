import type { GmailListing } from '../../bridge/mail.ts'
import { gmailFolderContains } from '../../shared/gmail-labels.ts'
import type { PelliwickDB } from './database.ts'
import { labelsOf, withLabelChange } from './gmail-row-labels.ts'
import { keepInAllMail } from './keep-in-all-mail.ts'
import type { MessageRow } from './message-row.ts'
import { deleteMessages } from './messages.ts'
import { leaveForGood } from './next-copy.ts'
import { slicesOf } from './slices.ts'

/** What is to become of a row: itself when nothing changes, null when it leaves whatever its labels say. */
export type Relabel = (row: MessageRow) => MessageRow | null

interface SyncedFolder {
  readonly accountId: string
  readonly folder: string
}

/** Files all rows of these messages by their new labels. Runs in the caller's transaction, over `copyTables`. */
export async function refileGmailRows(
  database: PelliwickDB,
  accountId: string,
  gmailMessageIds: readonly string[],
  relabel: Relabel
): Promise<void> {
  for (const slice of slicesOf(gmailMessageIds)) {
    const rows = await database.messages
      .where('[accountId+gmailMessageId]')
      .anyOf(slice.map((id) => [accountId, id]))
      .toArray()
    const leaving: MessageRow[] = []
    const refiled: MessageRow[] = []
    const changed: MessageRow[] = []
    for (const row of rows) {
      const next = relabel(row)
      if (!next || (next !== row && !gmailFolderContains(row.folder, labelsOf(next)))) {
        leaving.push(row)
        if (next) refiled.push(next)
        continue
      }
      if (next !== row) changed.push(next)
    }
    await keepInAllMail(database, refiled)
    await deleteMessages(
      database,
      leaving.map(({ id }) => id)
    )
    await database.messages.bulkPut(changed)
    await leaveForGood(database, leaving)
  }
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
