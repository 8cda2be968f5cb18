import { splitMessageIds } from './mail-ids.ts'

/** A thread is named after its first message, as every answer to it remembers it. */
export function deriveThreadId(message: {
  readonly messageId: string
  readonly inReplyTo?: string
  readonly references?: readonly string[]
}): string {
  const id = splitMessageIds(message.references)[0] ?? splitMessageIds(message.inReplyTo)[0] ?? message.messageId
  return id.trim().toLowerCase()
}
