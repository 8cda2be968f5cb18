import type { Table } from 'dexie'
import type { PelliwickDB } from './database.ts'

// These jump from one key to the next: asked for an index's unique keys, the browser walks through every row.

type Place = [accountId: string, folder: string]

/** The accounts that have rows in a table. */
export function storedAccountIds(table: Pick<Table, 'where'>): Promise<string[]> {
  return distinctKeys<string>(table, 'accountId', '')
}

/** The folders that have messages. */
export function storedFolders({ messages }: PelliwickDB): Promise<Place[]> {
  return distinctKeys<Place>(messages, '[accountId+folder]', ['', ''])
}

async function distinctKeys<Key extends string | Place>(
  table: Pick<Table, 'where'>,
  index: string,
  lowest: Key
): Promise<Key[]> {
  const found: Key[] = []
  for (let from: string | Place = lowest; ; ) {
    const [next] = (await table.where(index).aboveOrEqual(from).limit(1).keys()) as unknown as Key[]
    if (next === undefined) return found
    found.push(next)
    from = typeof next === 'string' ? `${next}\0` : [next[0], `${next[1]}\0`]
  }
}
