const TRANSPORT_PREFIX = /^Error invoking remote method '[^']{1,64}': (?:[A-Za-z]{0,32}Error(?:: |$))?/

/** The handler's own message, without what the transport puts before it. */
export function cleanError(error: unknown): Error {
  const text = error instanceof Error ? error.message : String(error)
  return new Error(text.replace(TRANSPORT_PREFIX, '') || 'Something went wrong.')
}
