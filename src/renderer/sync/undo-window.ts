import { TOAST_TTL_MS } from '../state/toasts.ts'
import { holdRows, releaseRows, trackMoved } from './move-revisions.ts'

/** A move can be taken back for as long as its notice offers that. */
const UNDO_WINDOW_MS = TOAST_TTL_MS

/** What became of a held move: the user took it back, or its time has come. */
interface HeldMoveSteps {
  readonly send: () => Promise<unknown>
  readonly putBack: () => Promise<unknown>
}

/** Sends each held move at once. */
const pending = new Set<() => Promise<unknown>>()

/**
 * Gives the user a moment to take a move back before it is sent. Answers the function that takes it back; it
 * tells whether it came in time.
 */
export function holdForUndo(ids: readonly string[], { send, putBack }: HeldMoveSteps): () => Promise<boolean> {
  holdRows(ids)
  const release = (): boolean => {
    clearTimeout(timer)
    return pending.delete(sendNow)
  }
  const sendNow = async () => {
    if (!release()) return
    // Again, since answers asked for during the wait still list these messages.
    trackMoved(ids)
    releaseRows(ids)
    await send()
  }
  const timer = setTimeout(sendNow, UNDO_WINDOW_MS)
  pending.add(sendNow)
  // A window that closes takes no move with it.
  window.addEventListener('pagehide', flushPendingMoves, { once: true })

  return async () => {
    if (!release()) return false
    try {
      await putBack()
    } finally {
      releaseRows(ids)
    }
    return true
  }
}

/** Sends every held move now. Resolves when the servers have answered. */
export async function flushPendingMoves(): Promise<void> {
  await Promise.all([...pending].map((send) => send()))
}
