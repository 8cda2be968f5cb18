/** The failure's own words, which the main process writes for the user, or the action's when it has none. */
export function errorMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}
