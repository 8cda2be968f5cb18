import type { Conversation } from '../mailbox/use-conversation.ts'
import { scopeOf } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'

/** The chosen message with the flags and labels of its conversation, as far as that lies in the same folder. */
export function toolbarMessage({ anchor, messages }: Pick<Conversation, 'anchor' | 'messages'>): MessageRow {
  const members = messages.filter((message) => scopeOf(message) === scopeOf(anchor))
  return {
    ...anchor,
    flags: {
      ...anchor.flags,
      seen: members.every(({ flags }) => flags.seen),
      flagged: members.some(({ flags }) => flags.flagged)
    },
    labels: [...new Set(members.flatMap(({ labels }) => labels))]
  }
}
