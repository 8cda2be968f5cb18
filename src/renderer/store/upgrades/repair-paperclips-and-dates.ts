import type { Transaction } from 'dexie'
import type { MessageRow } from '../message-row.ts'
import { inBatches } from './in-batches.ts'

const DAY_MS = 24 * 60 * 60_000

/**
 * Files that only called themselves inline had no paperclip, and mail dated far ahead stayed on top. Rows that
 * are kept aside elsewhere come back as they were, so they are mended, too.
 */
export async function repairPaperclipsAndDates(transaction: Transaction): Promise<void> {
  const messages = transaction.table<MessageRow, string>('messages')
  await inBatches(messages, (rows) => messages.bulkPut(rows.filter(needsRepair).map(repaired)))
  for (const name of ['mailMetadata', 'heldMoves']) {
    const table = transaction.table<{ readonly row: MessageRow }>(name)
    const entries = await table.filter(({ row }) => needsRepair(row)).toArray()
    await table.bulkPut(entries.map((entry) => ({ ...entry, row: repaired(entry.row) })))
  }
}

function needsRepair(row: MessageRow): boolean {
  return dateOf(row) !== row.date || row.attachments.some(({ inline, cid }) => inline && !cid)
}

function repaired(row: MessageRow): MessageRow {
  const attachments = row.attachments.map((file) => (file.cid ? file : { ...file, inline: false }))
  return { ...row, date: dateOf(row), attachments }
}

function dateOf({ date, receivedAt = Date.now() }: MessageRow): number {
  return date > receivedAt + DAY_MS ? receivedAt : date
}
