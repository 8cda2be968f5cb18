/*
 * Gathers one result from conversations for React: a few within the render, many in an effect
 * whose steps end in a single state update.
 */
import { useEffect, useMemo, useState } from 'react'
import type { ConversationRows } from '../store/grouped-rows.ts'
import { CONVERSATIONS_AT_ONCE, inSteps } from './in-steps.ts'

interface Gathering<Result> {
  add(some: readonly ConversationRows[]): void
  result(): Result
}

/** What is gathered from all conversations: at once from a few; from many in steps, while the last result stands. */
export function useGathered<Result>(
  conversations: readonly ConversationRows[] | undefined,
  begin: () => Gathering<Result>
): Result | undefined {
  const atOnce = useMemo(() => {
    if (!conversations || conversations.length > CONVERSATIONS_AT_ONCE) return undefined
    const gathering = begin()
    gathering.add(conversations)
    return gathering.result()
  }, [conversations, begin])

  const [last, setLast] = useState<Result>()
  useEffect(() => {
    if (!conversations || atOnce) {
      // Kept so that this result can stand while a list that outgrew one step is gathered.
      setLast(atOnce)
      return
    }
    const gathering = begin()
    // The returned stop ends an unfinished run when the input changes. `add` is passed without its
    // object, so it must not use `this`.
    return inSteps(conversations, gathering.add, () => setLast(gathering.result()))
  }, [conversations, begin, atOnce])
  return conversations && (atOnce ?? last)
}
