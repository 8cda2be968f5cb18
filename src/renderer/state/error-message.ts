import { isUserFacingError } from '../../shared/user-facing-error.ts'

/**
 * The failure's own words, which the main process writes for the user, or the action's when it has none. An error
 * with a name of its own comes from the database or the language, and speaks to developers.
 */
export function errorMessage(error: unknown, fallback: string): string {
  const speaksToUser = error instanceof Error && (error.name === 'Error' || isUserFacingError(error))
  return (speaksToUser && error.message) || fallback
}
