import { useEffect } from 'react'
import { settledMarks } from '../mail-actions/read-mark.ts'
import type { Conversation } from '../mailbox/use-conversation.ts'
import { toastError } from '../state/toast-error.ts'
import { markOpenedRead } from '../sync/set-flags.ts'

/** Shorter looks, as when stepping through the list, leave mail unread. */
export const MARK_READ_DELAY_MS = 800

/** Marks what is unread in a conversation as read once it has been on screen for a moment. */
export function useAutoMarkRead(conversation: Conversation | null | undefined): void {
  const key = conversation?.key
  // biome-ignore lint/correctness/useExhaustiveDependencies: a conversation that is left is forgotten.
  useEffect(() => () => settledMarks.clear(), [key])

  useEffect(() => {
    if (!conversation) return
    const messages = [...conversation.messages, ...conversation.repeats]
    for (const { id, flags } of messages) if (flags.seen) settledMarks.add(id)
    if (messages.every(({ id }) => settledMarks.has(id))) return
    const timer = setTimeout(() => {
      const unread = messages.filter(({ id }) => !settledMarks.has(id))
      for (const { id } of unread) settledMarks.add(id)
      markOpenedRead(unread).catch(toastError)
    }, MARK_READ_DELAY_MS)
    return () => clearTimeout(timer)
  }, [conversation])
}
