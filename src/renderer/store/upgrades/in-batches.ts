import type { Table } from 'dexie'
import { slicesOf } from '../slices.ts'

/** Hands over a table's rows a few at a time, lest all bodies fill the memory. The visitor may write them back. */
export async function inBatches<Row>(
  table: Table<Row, string>,
  visit: (rows: readonly Row[]) => Promise<unknown>
): Promise<void> {
  const keys = await table.toCollection().primaryKeys()
  for (const slice of slicesOf(keys)) {
    const rows = await table.bulkGet(slice)
    await visit(rows.filter((row) => row !== undefined))
  }
}
