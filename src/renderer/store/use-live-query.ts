import { liveQuery } from 'dexie'
import { useEffect, useState } from 'react'

/**
 * The answer of a query, renewed whenever a table that it read has changed. The key stands for all that the
 * query depends on: until there is an answer for it there is none, never another key's.
 */
export function useLiveQuery<Result>(key: string, query: () => Promise<Result>): Result | undefined {
  const [answer, setAnswer] = useState<{ readonly key: string; readonly value: Result }>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the query.
  useEffect(() => {
    const subscription = liveQuery(query).subscribe({
      next: (value) => setAnswer({ key, value }),
      error: (error) => console.error('[live-query]', error)
    })
    return () => subscription.unsubscribe()
  }, [key])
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
  let subscription: { unsubscribe(): void } | null = null
  return {
    getSnapshot: () => snapshot,
    subscribe(listener) {
      listeners.add(listener)
      subscription ??= liveQuery(query).subscribe({
        next(value) {
          snapshot = value
          for (const each of [...listeners]) each()
        },
        error: (error) => console.error('[live-query]', error)
      })
      return () => {
        listeners.delete(listener)
        if (listeners.size > 0) return
        subscription?.unsubscribe()
        subscription = null
      }
    }
  }
}
