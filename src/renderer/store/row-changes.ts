import type { DBCoreDeleteRangeRequest, DBCoreMutateRequest, DBCoreTable, Dexie } from 'dexie'
import type { MessageRow } from './message-row.ts'

/** What one transaction did to the message rows. */
export interface RowChanges {
  /** The rows as they are now. */
  readonly stored: readonly MessageRow[]
  readonly deleted: readonly string[]
}

export type RowsListener = (changes: RowChanges) => void

const TABLE = 'messages'

/**
 * Lets listeners follow the message rows without reading the table again. It sits below every way to write
 * that table, so no writer can forget to announce, and a transaction that fails announces nothing.
 *
 * Who keeps a copy of the rows subscribes first and reads then, or a change in between gets lost.
 */
export function announceRowChanges(database: Dexie): (listener: RowsListener) => () => void {
  const listeners = new Set<RowsListener>()
  /** By transaction: each row that it wrote, as it wrote it last; null where it deleted the row. */
  const written = new WeakMap<object, Map<string, MessageRow | null>>()

  const announce = (rows: ReadonlyMap<string, MessageRow | null>): void => {
    if (rows.size === 0) return
    const stored = [...rows.values()].filter((row) => row !== null)
    const deleted = [...rows].flatMap(([id, row]) => (row === null ? [id] : []))
    for (const listener of [...listeners]) listener({ stored, deleted })
  }

  // These promises are Dexie's own and carry the transaction along; awaiting them would lose it.
  const mutate = (table: DBCoreTable, request: DBCoreMutateRequest) => {
    const rows = written.get(request.trans)
    if (!rows || listeners.size === 0) return table.mutate(request)
    const writeAndNote = (deleted: readonly string[]) =>
      table.mutate(request).then((response) => {
        for (const id of deleted) rows.set(id, null)
        if (request.type === 'put' || request.type === 'add') {
          for (const [index, row] of request.values.entries()) if (!response.failures[index]) rows.set(row.id, row)
        }
        return response
      })
    switch (request.type) {
      case 'deleteRange':
        return keysIn(table, request).then(writeAndNote)
      case 'delete':
        return writeAndNote(request.keys)
      default:
        return writeAndNote([])
    }
  }

  database.use({
    stack: 'dbcore',
    name: 'row changes',
    create: (core) => ({
      transaction(stores, mode, options) {
        const transaction = core.transaction(stores, mode, options)
        if (mode === 'readwrite' && stores.includes(TABLE) && transaction instanceof IDBTransaction) {
          const rows = new Map<string, MessageRow | null>()
          written.set(transaction, rows)
          transaction.addEventListener('complete', () => announce(rows))
        }
        return transaction
      },
      table(name) {
        const table = core.table(name)
        return name === TABLE ? { ...table, mutate: (request) => mutate(table, request) } : table
      }
    })
  })

  return (listener) => {
    listeners.add(listener)
    return () => {
      listeners.delete(listener)
    }
  }
}

function keysIn(table: DBCoreTable, { trans, range }: DBCoreDeleteRangeRequest): Promise<readonly string[]> {
  const query = { index: table.schema.primaryKey, range }
  return table.query({ trans, values: false, query }).then(({ result }) => result)
}
