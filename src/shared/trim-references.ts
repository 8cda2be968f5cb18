import { splitMessageIds } from './mail-ids.ts'
import { MAX_MESSAGE_ID_CHARS, MAX_REFERENCES } from './mail-limits.ts'

/** The thread so far, short enough for a header: its first message, by which it is known, and the latest. */
export function trimReferences(values: readonly string[], most = MAX_REFERENCES): string[] {
  const ids = splitMessageIds(values).filter(({ length }) => length <= MAX_MESSAGE_ID_CHARS)
  return ids.length <= most ? ids : [...ids.slice(0, 1), ...ids.slice(1 - most)]
}

/** What a reply to this mail refers to. Some programs name only the mail that they answer (RFC 5322, 3.6.4). */
export function referencesOfReply(mail: {
  readonly messageId: string
  readonly inReplyTo?: string
  readonly references: readonly string[]
}): string[] {
  const earlier = mail.references.length === 0 && mail.inReplyTo ? [mail.inReplyTo] : mail.references
  return trimReferences([...earlier, mail.messageId])
}
