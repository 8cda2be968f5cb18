import type { Table } from 'dexie'
import { slicesOf } from './slices.ts'

/** Fewer are gone before a range has been looked at. */
const MANY = 200

/**
 * Deletes rows by their keys. A whole folder goes as one range when nothing else lies between its keys, which is
 * ten times faster than row by row.
 */
export async function deleteKeys<Row>(table: Table<Row, string>, keys: readonly string[]): Promise<void> {
  if (keys.length <= MANY) {
    await table.bulkDelete([...keys])
    return
  }
  const sorted = keys.toSorted()
  const range = table.where(':id').between(sorted[0], sorted.at(-1), true, true)
  const wanted = new Set(keys)
  const inRange = await range.primaryKeys()
  const present = inRange.filter((key) => wanted.has(key))
  if (present.length === inRange.length) {
    await range.delete()
    return
  }
  for (const slice of slicesOf(present)) await table.bulkDelete(slice)
}
