import { useEffect } from 'react'
import type { Conversation } from '../mailbox/use-conversation.ts'
import { toastError } from '../state/toast-error.ts'
import type { MessageRow } from '../store/message-row.ts'
import { markRead, setSeen } from '../sync/set-flags.ts'

/** Shorter looks, as when stepping through the list, leave mail unread. */
export const MARK_READ_DELAY_MS = 800

/** The shown conversation's messages that were read once. What becomes of their mark is the user's business. */
const settled = new Set<string>()

/** Marks what is unread in a conversation as read once it has been on screen for a moment. */
export function useAutoMarkRead(conversation: Conversation | null | undefined): void {
  const key = conversation?.key
  // biome-ignore lint/correctness/useExhaustiveDependencies: a conversation that is left is forgotten.
  useEffect(() => () => settled.clear(), [key])

  const messages = conversation?.messages
  useEffect(() => {
    if (!messages) return
    for (const { id, flags } of messages) if (flags.seen) settled.add(id)
    if (messages.every(({ id }) => settled.has(id))) return
    const timer = setTimeout(() => {
      const unread = messages.filter(({ id }) => !settled.has(id))
      for (const { id } of unread) settled.add(id)
      setSeen(unread, true).catch(toastError)
    }, MARK_READ_DELAY_MS)
    return () => clearTimeout(timer)
  }, [messages])
}

/** Marks a message unread for good, also one that was about to be marked read. */
export async function markUnread(message: MessageRow): Promise<void> {
  settled.add(message.id)
  await markRead(message, false)
}
