import type { Table } from 'dexie'

/** Few enough that their bodies never fill the memory. */
const BATCH_SIZE = 200

/** Hands over a table's rows a few at a time; the visitor may write them back. */
export async function inBatches<Row>(
  table: Table<Row, string>,
  visit: (rows: readonly Row[]) => Promise<unknown>
): Promise<void> {
  const keys = await table.toCollection().primaryKeys()
  for (let start = 0; start < keys.length; start += BATCH_SIZE) {
    const rows = await table.bulkGet(keys.slice(start, start + BATCH_SIZE))
    await visit(rows.filter((row) => row !== undefined))
  }
}
