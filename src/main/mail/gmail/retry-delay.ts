import { GmailHttpError, isRateLimit } from './gmail-errors.ts'

/** The waits between five attempts. */
const BACKOFF_MS = [1000, 2000, 4000, 8000]
const MAX_RETRY_AFTER_MS = 30_000

/** How long to wait before asking again after so many failures; nothing when the request has failed for good. */
export function retryDelay(error: unknown, failures: number): number | undefined {
  const backoff = BACKOFF_MS[failures - 1]
  if (backoff === undefined || !(error instanceof GmailHttpError)) return undefined
  if (!isRateLimit(error) && error.status < 500) return undefined
  return Math.min(error.retryAfterMs ?? backoff, MAX_RETRY_AFTER_MS)
}
