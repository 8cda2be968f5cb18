import type { Table } from 'dexie'

/**
 * Reads the records of these keys, in no order. Where hardly anything else lies between them they come as one
 * range, which is many times faster than one by one; then there may be others among them.
 */
export async function readKeys<Stored, Inserted>(
  table: Table<Stored, string, Inserted>,
  keys: readonly string[]
): Promise<Stored[]> {
  if (keys.length === 0) return []
  const sorted = keys.toSorted()
  const range = () => table.where(':id').between(sorted[0], sorted.at(-1), true, true)
  const most = 2 * keys.length
  const near = await range()
    .limit(most + 1)
    .primaryKeys()
  if (near.length <= most) return range().toArray()
  return (await table.bulkGet(sorted)).filter((record) => record !== undefined)
}
