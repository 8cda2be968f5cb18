import { useCallback, useSyncExternalStore } from 'react'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import type { RowChanges } from '../store/row-changes.ts'

interface Thread {
  /** Nothing before they have been read. */
  rows?: readonly MessageRow[]
  readonly listeners: Set<() => void>
}

const threads = new Map<string, Thread>()
const due = new Set<string>()
let stopFollowing: (() => void) | null = null

/**
 * The rows of a thread from all folders and accounts. A list that is dragged along shows thirty other threads at
 * a time, so these are read together and followed together, and what is out of sight again by then isn't read.
 */
export function useThreadRows(threadId: string): readonly MessageRow[] | undefined {
  const subscribe = useCallback((listener: () => void) => follow(threadId, listener), [threadId])
  return useSyncExternalStore(subscribe, () => threads.get(threadId)?.rows)
}

function follow(threadId: string, listener: () => void): () => void {
  stopFollowing ??= db.onRowsChanged(readChanged)
  const thread = threads.get(threadId) ?? { listeners: new Set() }
  if (!threads.has(threadId)) {
    threads.set(threadId, thread)
    readSoon(threadId)
  }
  thread.listeners.add(listener)
  return () => {
    thread.listeners.delete(listener)
    if (thread.listeners.size > 0) return
    threads.delete(threadId)
    if (threads.size > 0) return
    stopFollowing?.()
    stopFollowing = null
  }
}

function readChanged({ stored, deleted }: RowChanges): void {
  const changed = new Set([...deleted, ...stored.map(({ id }) => id)])
  for (const { threadId } of stored) if (threads.has(threadId)) readSoon(threadId)
  // A message that was filed elsewhere is gone from its former thread.
  for (const [threadId, { rows }] of threads) if (rows?.some(({ id }) => changed.has(id))) readSoon(threadId)
}

function readSoon(threadId: string): void {
  if (due.size === 0) setTimeout(() => read().catch((error: unknown) => console.error('[live-query]', error)))
  due.add(threadId)
}

async function read(): Promise<void> {
  const ids = [...due].filter((threadId) => threads.has(threadId))
  due.clear()
  const found = await db.transaction('r', db.messages, () =>
    Promise.all(ids.map((threadId) => db.messages.where('threadId').equals(threadId).toArray()))
  )
  for (const [index, threadId] of ids.entries()) {
    const thread = threads.get(threadId)
    const rows = found[index]
    if (!thread || !rows) continue
    thread.rows = rows
    for (const listener of [...thread.listeners]) listener()
  }
}
