import {
  MAX_COMPOSE_ATTACHMENT_BYTES,
  MAX_COMPOSE_ATTACHMENTS,
  TOO_MANY_FILES_MESSAGE
} from '../../../shared/attachment-limits.ts'
import { formatBytes } from '../../kit/formats.ts'

interface Sized {
  readonly size: number
}

/** Takes what fits beside the attachments there are. One that is refused doesn't stop smaller ones after it. */
export function pickWithinLimits<Item extends Sized>(
  items: readonly Item[],
  existing: readonly Sized[],
  nameOf: (item: Item) => string
): { readonly accepted: readonly Item[]; readonly problems: readonly string[] } {
  const accepted: Item[] = []
  const problems: string[] = []
  let bytes = attachmentBytes(existing)
  for (const item of items) {
    if (existing.length + accepted.length >= MAX_COMPOSE_ATTACHMENTS) {
      problems.push(TOO_MANY_FILES_MESSAGE)
    } else if (bytes + item.size > MAX_COMPOSE_ATTACHMENT_BYTES) {
      const limit = formatBytes(MAX_COMPOSE_ATTACHMENT_BYTES)
      problems.push(`${nameOf(item)} is too large. Attachments can add up to ${limit} per message.`)
    } else {
      accepted.push(item)
      bytes += item.size
    }
  }
  return { accepted, problems }
}

export function attachmentBytes(attachments: readonly Sized[]): number {
  return attachments.reduce((sum, { size }) => sum + size, 0)
}
