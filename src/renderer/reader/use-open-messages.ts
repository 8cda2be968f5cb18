import { useState } from 'react'
import type { MessageRow } from '../store/message-row.ts'
import { type ConversationItem, conversationItems, initiallyExpanded } from '../sync/conversations.ts'
import type { Conversation } from '../sync/use-conversation.ts'

interface OpenMessages {
  readonly items: readonly ConversationItem[]
  readonly allOpen: boolean
  toggle(id: string): void
  /** Shows the older messages, each as a line of its own. */
  unfold(): void
  /** Opens every message, or closes all but the newest. */
  toggleAll(): void
}

/** Which messages of a conversation are open, for as long as it is shown. */
export function useOpenMessages({ anchor, messages }: Conversation): OpenMessages {
  const [open, setOpen] = useState(() => initiallyExpanded(messages, anchor.id))
  const [unfolded, setUnfolded] = useState(false)
  const [known, setKnown] = useState(messages)
  if (known !== messages) {
    setKnown(messages)
    const arrived = arrivals(known, messages)
    if (arrived.length > 0) setOpen(open.union(new Set(arrived)))
  }

  const ids = messages.map(({ id }) => id)
  const allOpen = ids.every((id) => open.has(id))
  return {
    items: conversationItems(messages, open, unfolded),
    allOpen,
    toggle: (id) => setOpen((open) => open.symmetricDifference(new Set([id]))),
    unfold: () => setUnfolded(true),
    toggleAll() {
      setOpen(new Set(allOpen ? ids.slice(-1) : ids))
      setUnfolded(!allOpen)
    }
  }
}

/** The new messages that open by themselves: what is unread, and what is now the newest. */
function arrivals(before: readonly MessageRow[], messages: readonly MessageRow[]): readonly string[] {
  const known = new Set(before.map(({ id }) => id))
  return messages
    .filter(({ id, flags }, index) => !known.has(id) && (!flags.seen || index === messages.length - 1))
    .map(({ id }) => id)
}
