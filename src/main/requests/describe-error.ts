/** Stands for a failure that was not worded for the user. */
export const GENERIC_ERROR = 'Something went wrong. Please try again.'

const MAX_CAUSES = 3

/** What servers and libraries put on their errors to say more than the message does. */
const LOGGED_FIELDS = ['code', 'responseCode', 'responseText', 'serverResponseCode', 'response', 'command'] as const

/** An error with all that helps to find its cause, and nothing else of what it carries. */
export function describeError(error: unknown, causes = MAX_CAUSES): unknown {
  if (typeof error === 'string') return error
  if (!(error instanceof Error)) return 'non-Error value thrown'
  const fields: Partial<Record<string, unknown>> = { ...error }
  const details = LOGGED_FIELDS.map((name) => [name, fields[name]] as const).filter(
    ([, value]) => typeof value === 'string' || typeof value === 'number'
  )
  return {
    name: error.name,
    message: error.message,
    ...Object.fromEntries(details),
    stack: error.stack,
    ...(error.cause !== undefined && causes > 0 && { cause: describeError(error.cause, causes - 1) })
  }
}
