/** The rows checked for an action on many. */
export interface CheckedSelection {
  readonly ids: ReadonlySet<string>
  /** Where a range with Shift starts. */
  readonly anchorId: string | null
  /** Where the last range ended. */
  readonly focusId: string | null
  /** What stays checked under a new range: `ids` is always this plus the present range. */
  readonly base: ReadonlySet<string>
}

const NONE: ReadonlySet<string> = new Set()

/** The one empty selection, known by its identity. */
export const NO_SELECTION: CheckedSelection = { ids: NONE, anchorId: null, focusId: null, base: NONE }

type Order = readonly string[]

export function listed(order: Order, id: string | null): id is string {
  return id !== null && order.includes(id)
}

/** Both rows and all between them, in the order of the list. */
export function between(order: Order, first: string, second: string): readonly string[] {
  const positions = [order.indexOf(first), order.indexOf(second)]
  return order.slice(Math.min(...positions), Math.max(...positions) + 1)
}

export function rangeTo(selection: CheckedSelection, order: Order, focusId: string): CheckedSelection {
  const range = between(order, selection.anchorId ?? focusId, focusId)
  return { ...selection, focusId, ids: new Set([...selection.base, ...range]) }
}

export function toggleId(selection: CheckedSelection, id: string): CheckedSelection {
  const ids = new Set(selection.ids)
  if (!ids.delete(id)) ids.add(id)
  // The row is the new anchor also when it was just unchecked.
  return ids.size === 0 ? NO_SELECTION : { ids, anchorId: id, focusId: id, base: ids }
}

/** A click with Shift. A second one replaces the first one's range. */
export function selectRange(
  selection: CheckedSelection,
  order: Order,
  id: string,
  openId: string | null
): CheckedSelection {
  if (listed(order, selection.anchorId)) return rangeTo(selection, order, id)
  if (listed(order, openId)) return rangeTo({ ...selection, anchorId: openId, base: selection.ids }, order, id)
  return startAt(selection, id)
}

/** An arrow key with Shift. */
export function extendRange(
  selection: CheckedSelection,
  order: Order,
  direction: 1 | -1,
  openId: string | null
): CheckedSelection {
  const neighbour = (id: string): string => order[order.indexOf(id) + direction] ?? id
  if (listed(order, selection.anchorId)) {
    const from = listed(order, selection.focusId) ? selection.focusId : selection.anchorId
    return rangeTo(selection, order, neighbour(from))
  }
  if (listed(order, openId)) {
    return rangeTo({ ...selection, anchorId: openId, base: selection.ids }, order, neighbour(openId))
  }
  const edge = direction === 1 ? order[0] : order.at(-1)
  return edge === undefined ? selection : startAt(selection, edge)
}

function startAt(selection: CheckedSelection, id: string): CheckedSelection {
  const ids = new Set(selection.ids).add(id)
  return { ids, anchorId: id, focusId: id, base: ids }
}

export function selectAll(order: Order): CheckedSelection {
  if (order.length === 0) return NO_SELECTION
  const ids = new Set(order)
  return { ids, anchorId: null, focusId: null, base: ids }
}

/** Drops what is no longer listed; the same value when that is nothing. */
export function keepListed(selection: CheckedSelection, order: Order): CheckedSelection {
  if (selection === NO_SELECTION) return selection
  const present = new Set(order)
  const keepsId = (id: string | null) => id === null || present.has(id)
  const { ids, base, anchorId, focusId } = selection
  if (keepsId(anchorId) && keepsId(focusId) && ids.isSubsetOf(present) && base.isSubsetOf(present)) return selection
  const kept = ids.intersection(present)
  if (kept.size === 0) return NO_SELECTION
  return {
    ids: kept,
    anchorId: keepsId(anchorId) ? anchorId : null,
    focusId: keepsId(focusId) ? focusId : null,
    base: base.intersection(present)
  }
}

/** The row to open when the open one leaves: the next that stays, else the nearest before it. */
export function nextSurvivor(order: Order, currentId: string, leaving: ReadonlySet<string>): string | null {
  const position = order.indexOf(currentId)
  if (position === -1) return null
  const stays = (id: string) => !leaving.has(id)
  return order.slice(position + 1).find(stays) ?? order.slice(0, position).findLast(stays) ?? null
}
