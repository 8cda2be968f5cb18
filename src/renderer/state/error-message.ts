import { isUserFacingError } from '../../shared/user-facing-error.ts'
import { getBridge } from './bridge.ts'

const DISK_FULL = 'The disk is full. Free some space; until then nothing is saved.'
/** What Chromium says where it doesn't speak of a quota. */
const NO_ROOM = /Failed to write blobs|NO_SPACE/
/** The transaction was aborted, or each write in it was. */
const GIVES_NO_REASON = /^(Abort|Bulk)Error$/
/** With less, the database can't grow. */
const NEEDED_BYTES = 50 * 1024 * 1024

/**
 * The failure's own words, which the main process writes for the user, or the action's when it has none. An error
 * with a name of its own comes from the database or the language, and speaks to developers.
 */
export function errorMessage(error: unknown, fallback: string): string {
  if (isDiskFull(error)) return DISK_FULL
  const speaksToUser = error instanceof Error && (error.name === 'Error' || isUserFacingError(error))
  return (speaksToUser && error.message) || fallback
}

/** Hands on the same words. An aborted transaction may give no reason; then the room that is left tells. */
export function explainError(error: unknown, fallback: string, tell: (message: string) => void): void {
  const message = errorMessage(error, fallback)
  if (message === DISK_FULL || !(error instanceof Error) || !GIVES_NO_REASON.test(error.name)) {
    tell(message)
    return
  }
  const { freeSpace } = getBridge().system
  void freeSpace().then(
    (bytes) => tell(bytes < NEEDED_BYTES ? DISK_FULL : message),
    () => tell(message)
  )
}

/** The database wraps the reason in errors of its own, one for each step that it spoiled. */
function isDiskFull(error: unknown): boolean {
  if (!(error instanceof Error)) return false
  return (
    error.name === 'QuotaExceededError' || NO_ROOM.test(error.message) || ('inner' in error && isDiskFull(error.inner))
  )
}
