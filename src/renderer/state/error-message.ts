import { isUserFacingError } from '../../shared/user-facing-error.ts'

const DISK_FULL = 'The disk is full. Free some space; until then nothing is saved.'

/**
 * The failure's own words, which the main process writes for the user, or the action's when it has none. An error
 * with a name of its own comes from the database or the language, and speaks to developers.
 */
export function errorMessage(error: unknown, fallback: string): string {
  if (isDiskFull(error)) return DISK_FULL
  const speaksToUser = error instanceof Error && (error.name === 'Error' || isUserFacingError(error))
  return (speaksToUser && error.message) || fallback
}

/** The database wraps the reason in errors of its own, one for each step that it spoiled. */
function isDiskFull(error: unknown): boolean {
  return (
    error instanceof Error && (error.name === 'QuotaExceededError' || ('inner' in error && isDiskFull(error.inner)))
  )
}
