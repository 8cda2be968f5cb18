import type { MessageRow } from './message-row.ts'

type Ordered = Pick<MessageRow, 'id' | 'pinnedAt' | 'date'>

/** How lists stand: what is pinned first, then the newest; mail of the same second always the same way. */
export function listOrder(a: Ordered, b: Ordered): number {
  return Number(b.pinnedAt !== undefined) - Number(a.pinnedAt !== undefined) || b.date - a.date || compareIds(a, b)
}

function compareIds(a: Ordered, b: Ordered): number {
  if (a.id === b.id) return 0
  return a.id < b.id ? -1 : 1
}

/** Where the row stands among rows in this order, or would stand. */
export function placeInList(rows: readonly Ordered[], row: Ordered): number {
  let low = 0
  let high = rows.length
  while (low < high) {
    const middle = (low + high) >>> 1
    const other = rows[middle]
    if (other && listOrder(other, row) < 0) low = middle + 1
    else high = middle
  }
  return low
}
