/*
 * Mends the reference lists of stored mail and derives the thread ids anew, first in the messages,
 * then in the rows kept with the metadata. Both passes write only the rows that repairRow has
 * replaced.
 */
import type { Transaction } from 'dexie'
import { splitMessageIds } from '../../../shared/mail-ids.ts'
import { deriveThreadId } from '../../../shared/thread-id.ts'
import type { MailMetadata } from '../insight-row.ts'
import type { MessageRow } from '../message-row.ts'
import { inBatches } from './in-batches.ts'

const MAX_MESSAGE_ID_CHARS = 998
const MAX_REFERENCES = 100

/** Some writers run several ids together or list thousands; both tore conversations apart. */
export async function repairThreadReferences(transaction: Transaction): Promise<void> {
  const messages = transaction.table<MessageRow, string>('messages')
  await inBatches(messages, (rows) =>
    messages.bulkPut(
      rows.flatMap((row) => {
        const repaired = repairRow(row)
        // Identity is enough, as repairRow hands back the same object when nothing changed.
        return repaired === row ? [] : [repaired]
      })
    )
  )
  const metadata = transaction.table<MailMetadata, string>('mailMetadata')
  await inBatches(metadata, (entries) =>
    metadata.bulkPut(
      entries.flatMap((entry) => {
        const row = repairRow(entry.row)
        return row === entry.row ? [] : [{ ...entry, row }]
      })
    )
  )
}

/** The row itself when it needs no repair. */
function repairRow(row: MessageRow): MessageRow {
  const ids = splitMessageIds(row.references).filter(({ length }) => length <= MAX_MESSAGE_ID_CHARS)
  // The first id and the last 99 stay: of 150 ids, `slice(-99)` drops the 2nd to the 51st.
  const references = ids.length > MAX_REFERENCES ? [...ids.slice(0, 1), ...ids.slice(1 - MAX_REFERENCES)] : ids
  const threadId = deriveThreadId({ ...row, references })
  const same =
    references.length === row.references.length && references.every((id, index) => id === row.references[index])
  // The thread id can differ even where the references don't, so both are compared.
  if (same && threadId === row.threadId) return row
  return { ...row, ...(!same && { references }), threadId }
}
