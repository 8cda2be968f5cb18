import type { MessageRow } from './message-row.ts'

/**
 * The same rows, in which equal parts are one object; a copy for another thread keeps them so. Most mail has the same
 * few senders, recipients and flags, and the fewer objects a page holds, the shorter its garbage collector's pauses.
 */
export function shareParts(rows: readonly MessageRow[]): MessageRow[] {
  const parts = new Map<string, unknown>()
  const shared = <Part>(part: Part): Part => {
    const key = JSON.stringify(part)
    if (!parts.has(key)) parts.set(key, part)
    return parts.get(key) as Part
  }
  return rows.map((row) => ({
    ...row,
    references: shared(row.references),
    from: shared(row.from),
    to: shared(row.to),
    cc: shared(row.cc),
    replyTo: shared(row.replyTo),
    flags: shared(row.flags),
    labels: shared(row.labels),
    attachments: shared(row.attachments)
  }))
}
