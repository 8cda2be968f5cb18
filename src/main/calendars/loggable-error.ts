const MAX_LOGGED_CHARS = 500
const ADDRESS = /[a-z][a-z\d+.-]{0,31}:\/\/\S*/gi

/** An error for the log, without any address: whoever knows that of a private calendar can read it. */
export function loggableError(error: unknown): string {
  if (typeof error !== 'string' && !(error instanceof Error)) return 'unknown error'
  const text = typeof error === 'string' ? error : `${error.name}: ${error.message}`
  return text.replace(ADDRESS, '<address>').slice(0, MAX_LOGGED_CHARS)
}
