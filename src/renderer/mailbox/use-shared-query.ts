import { useSyncExternalStore } from 'react'
import type { SharedLiveQuery } from '../store/use-live-query.ts'

export function useSharedQuery<Result>({ subscribe, getSnapshot }: SharedLiveQuery<Result>): Result | undefined {
  return useSyncExternalStore(subscribe, getSnapshot)
}
