import { useSyncExternalStore } from 'react'
import { db } from '../store/database.ts'
import { sharedLiveQuery } from '../store/use-live-query.ts'
import { inSteps } from './in-steps.ts'
import { MailCounter, type MailCounts } from './mail-counts.ts'
import { inboxRows } from './view-rows.ts'

const todosQuery = sharedLiveQuery(() => db.todos.toArray())

let counts: MailCounts | undefined
const listeners = new Set<() => void>()
let stop: (() => void) | null = null
let stopCounting: (() => void) | undefined

/** The list is drawn before the badges: they count again a moment after a change. */
function countSoon(): void {
  stopCounting?.()
  const snapshot = inboxRows.getSnapshot()
  const todos = todosQuery.getSnapshot()
  if (!snapshot?.complete || !todos) return
  const counter = new MailCounter(Date.now())
  stopCounting = inSteps(
    snapshot.conversations,
    (some) => counter.add(some),
    () => {
      counts = counter.result(todos)
      for (const listener of [...listeners]) listener()
    }
  )
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  if (!stop) {
    const stops = [inboxRows.subscribe(countSoon), todosQuery.subscribe(countSoon)]
    stop = () => {
      for (const each of stops) each()
    }
    countSoon()
  }
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    stop?.()
    stop = null
  }
}

/** One of the sidebar's counts: a badge is drawn anew only when its own number changes. */
export function useCount(select: (counts: MailCounts) => number | undefined): number {
  return useSyncExternalStore(subscribe, () => (counts && select(counts)) ?? 0)
}
