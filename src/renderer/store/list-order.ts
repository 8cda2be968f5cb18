import type { MessageRow } from './message-row.ts'

/** How lists stand: what is pinned first, then the newest. */
export function listOrder(a: Pick<MessageRow, 'pinnedAt' | 'date'>, b: Pick<MessageRow, 'pinnedAt' | 'date'>): number {
  return Number(b.pinnedAt !== undefined) - Number(a.pinnedAt !== undefined) || b.date - a.date
}
