import type { Table } from 'dexie'

/**
 * The accounts that have rows in a table. It jumps from one to the next: asked for the index's unique keys, the
 * browser walks through every row.
 */
export async function storedAccountIds(table: Pick<Table, 'where'>): Promise<string[]> {
  const found: string[] = []
  for (let from = ''; ; ) {
    const [next] = await table.where('accountId').aboveOrEqual(from).limit(1).keys()
    if (typeof next !== 'string') return found
    found.push(next)
    from = `${next}\0`
  }
}
