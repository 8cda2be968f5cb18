import { liveQuery } from 'dexie'
import { useEffect, useState } from 'react'

const RETRY_MS = 1000

/**
 * Asks a query now and whenever a table that it read has changed, until the returned function is called. One that fails
 * is asked again: Dexie gives it up for good, but a disk that is full now may have room in a moment.
 */
function watchQuery<Result>(query: () => Promise<Result>, next: (value: Result) => void): () => void {
  let retry: ReturnType<typeof setTimeout> | undefined
  const ask = () =>
    liveQuery(() =>
      query().catch((error: unknown) => {
        if (!subscription.closed) {
          console.error('[live-query]', error)
          clearTimeout(retry)
          retry = setTimeout(askAnew, RETRY_MS)
        }
        throw error
      })
    ).subscribe({ next, error() {} })
  const askAnew = () => {
    subscription.unsubscribe()
    subscription = ask()
  }
  let subscription = ask()
  return () => {
    clearTimeout(retry)
    subscription.unsubscribe()
  }
}

/**
 * The answer of a query, renewed whenever a table that it read has changed. The key stands for all that the
 * query depends on: until there is an answer for it there is none, never another key's.
 */
export function useLiveQuery<Result>(key: string, query: () => Promise<Result>): Result | undefined {
  const [answer, setAnswer] = useState<{ readonly key: string; readonly value: Result }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the query.
  useEffect(() => watchQuery(query, (value) => setAnswer({ key, value })), [key])
  return answer?.key === key ? answer.value : undefined
}

/** What an external store subscription needs. */
export interface SharedLiveQuery<Result> {
  /** The last answer, or nothing before the first. */
  getSnapshot(): Result | undefined
  subscribe(listener: () => void): () => void
}

/** One live query for many subscribers, open while there are any. */
export function sharedLiveQuery<Result>(query: () => Promise<Result>): SharedLiveQuery<Result> {
  const listeners = new Set<() => void>()
  let snapshot: Result | undefined
  let stop: (() => void) | undefined
  return {
    getSnapshot: () => snapshot,
    subscribe(listener) {
      listeners.add(listener)
      stop ??= watchQuery(query, (value) => {
        snapshot = value
        for (const each of [...listeners]) each()
      })
      return () => {
        listeners.delete(listener)
        if (listeners.size > 0) return
        stop?.()
        stop = undefined
      }
    }
  }
}
