import { useState } from 'react'
import { type ConversationItem, conversationItems, initiallyExpanded } from '../mailbox/conversations.ts'
import type { Conversation } from '../mailbox/use-conversation.ts'
import type { MessageRow } from '../store/message-row.ts'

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
  const ids = messages.map(({ id }) => id)
  // A message that was away for a moment, as after an undone move, is no arrival.
  const [known, setKnown] = useState(() => new Set(ids))
  const arrived = messages.filter(({ id }) => !known.has(id))
  if (arrived.length > 0) {
    setKnown(known.union(new Set(ids)))
    setOpen(open.union(idsToOpen(arrived, messages.at(-1))))
  }

  // Another message of the open conversation was chosen, as from a search.
  const [chosen, setChosen] = useState(anchor.id)
  if (anchor.id !== chosen) {
    setChosen(anchor.id)
    setOpen((open) => open.union(new Set([anchor.id])))
  }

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

/** Which arrivals open by themselves: what is unread, and what is now the newest. */
function idsToOpen(arrived: readonly MessageRow[], newest: MessageRow | undefined): ReadonlySet<string> {
  return new Set(arrived.filter((message) => !message.flags.seen || message === newest).map(({ id }) => id))
}
