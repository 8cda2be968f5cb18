import type { Transaction } from 'dexie'
import { type StoredMessage, toBody, toRow } from '../message-row.ts'
import { inBatches } from './in-batches.ts'

/** The lists read thousands of rows and no body, so bodies get a table of their own. */
export async function moveBodiesOut(transaction: Transaction): Promise<void> {
  const messages = transaction.table<StoredMessage, string>('messages')
  await inBatches(messages, async (rows) => {
    await transaction.table('bodies').bulkPut(rows.map(toBody))
    await messages.bulkPut(rows.map(toRow))
  })
}
