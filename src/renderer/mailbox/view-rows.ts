import { useSyncExternalStore } from 'react'
import { db } from '../store/database.ts'
import { LiveRows, type LiveRowsSnapshot, type RowSource } from '../store/live-rows.ts'
import { INBOX } from '../store/mail-identity.ts'

/** The inboxes of all accounts: list, counts and reminders derive from this one set. */
export const inboxRows = new LiveRows(db, [{ folder: INBOX }])

const NO_ROWS = new LiveRows(db, [])

/** The folders shown last; one set is enough, as one list is shown at a time. */
let shown: { readonly key: string; readonly rows: LiveRows } | null = null

/** The rows of some folders, followed while a component shows them. */
export function useRows(sources: readonly RowSource[]): LiveRowsSnapshot | undefined {
  const { subscribe, getSnapshot } = liveRowsOf(sources)
  return useSyncExternalStore(subscribe, getSnapshot)
}

function liveRowsOf(sources: readonly RowSource[]): LiveRows {
  const [first] = sources
  if (!first) return NO_ROWS
  if (first.folder === INBOX && first.accountId === undefined) return inboxRows
  const key = JSON.stringify(sources)
  if (shown?.key !== key) shown = { key, rows: new LiveRows(db, sources) }
  return shown.rows
}
