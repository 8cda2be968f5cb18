import type { ConversationRows } from '../store/grouped-rows.ts'
import { slicesOf } from '../store/slices.ts'

/** So many are looked through in a few milliseconds. */
export const CONVERSATIONS_AT_ONCE = 5000
/** For so long step follows step, before the window has its turn. */
const TURN_MS = 8

/**
 * Goes through conversations without holding up the window, however many there are; the last ones first. It begins
 * in a moment, and answers what ends it early: `done` then never comes.
 */
export function inSteps(
  conversations: readonly ConversationRows[],
  step: (some: readonly ConversationRows[]) => void,
  done: () => void
): () => void {
  return inTurns(slicesOf(conversations, CONVERSATIONS_AT_ONCE), step, done)
}

/** The same for any pieces of work that take a few milliseconds each. */
export function inTurns<Piece>(pieces: readonly Piece[], step: (piece: Piece) => void, done: () => void): () => void {
  const left = [...pieces]
  let cancelled = false
  const run = async () => {
    do {
      await scheduler.yield()
      if (cancelled) return
      const end = performance.now() + TURN_MS
      for (let piece = left.pop(); piece !== undefined; piece = performance.now() > end ? undefined : left.pop())
        step(piece)
    } while (left.length > 0)
    done()
  }
  void run()
  return () => {
    cancelled = true
  }
}
