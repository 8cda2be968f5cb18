const MAX_TRACKED_MOVES = 5000

/**
 * Which messages were moved away here and when, counted in revisions: an answer that was asked for before a
 * move must not bring the message back.
 */
let revision = 0

/** By message: the revision of its last move, the oldest first. */
const movedIn = new Map<string, number>()
/** Taken away, but not yet asked of the server: it still lists them in any answer. */
const held = new Set<string>()

export function currentMoveRevision(): number {
  return revision
}

export function movedSince(id: string, since: number): boolean {
  return held.has(id) || (movedIn.get(id) ?? 0) > since
}

export function trackMoved(ids: readonly string[]): void {
  revision++
  for (const id of ids) {
    movedIn.delete(id)
    movedIn.set(id, revision)
  }
  for (const id of movedIn.keys()) {
    if (movedIn.size <= MAX_TRACKED_MOVES) break
    movedIn.delete(id)
  }
}

export function holdRows(ids: readonly string[]): void {
  for (const id of ids) held.add(id)
}

export function releaseRows(ids: readonly string[]): void {
  for (const id of ids) held.delete(id)
}
