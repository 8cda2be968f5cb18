/*
 * Turns refusals by the Gmail API into typed errors, and those into sentences for the user. A
 * `GmailHttpError` carries the status, the reason and the wait; the predicates sort it by these
 * fields, so that a task can decide what to do next. What is to be shown goes through
 * `toUserFacingGmailError`, which picks the words by status and, for a 403, by reason.
 */
import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'
import { GONE_MESSAGE, TOO_LARGE_MESSAGE } from '../failures.ts'

export const CANCELLED_MESSAGE = 'This mail operation was cancelled. Please try again.'
export const GMAIL_LOGIN_FAILED_MESSAGE =
  'Gmail authorization was rejected. Reconnect the account and allow Gmail access.'
export const UNCERTAIN_SEND_MESSAGE =
  'Google did not confirm whether this message was sent. Check Sent before sending it again.'
export const INVALID_RESPONSE_MESSAGE = 'Google returned an invalid mail response. Please try again.'

export const SENDING_LIMIT_MESSAGE = 'Gmail takes no more mail from this account for now. Try again in a few hours.'

const RATE_LIMIT_MESSAGE = 'Gmail is rate limiting requests. Wait a moment and try again.'

/** What Google may give as the reason of a refusal, the most telling first. */
const FORBIDDEN_MESSAGES = {
  dailyLimitExceeded: 'Gmail daily API quota is exhausted. Wait for the quota to reset and try again.',
  quotaExceeded: 'Gmail API request quota is exhausted. Wait a while and try again.',
  userRateLimitExceeded: RATE_LIMIT_MESSAGE,
  rateLimitExceeded: RATE_LIMIT_MESSAGE,
  domainPolicy: 'Your Google Workspace policy blocks this Gmail action. Contact your administrator.',
  accessNotConfigured: 'Gmail API access is not enabled for this app. Check the Google Cloud project configuration.',
  insufficientPermissions:
    'Gmail authorization does not allow this action. Reconnect the account and allow Gmail access.',
  forbidden: 'Google refused this Gmail request (HTTP 403). Check Gmail API access and account policies.'
}

export type GmailErrorReason = keyof typeof FORBIDDEN_MESSAGES
/**
 * The order matters: `readRefusal` takes the first of these that occurs anywhere in the answer. An
 * answer that names `rateLimitExceeded` and then `dailyLimitExceeded` therefore counts as the
 * daily limit. Moving an entry of the table changes which reason wins.
 */
export const GMAIL_ERROR_REASONS = Object.keys(FORBIDDEN_MESSAGES) as readonly GmailErrorReason[]

/** A refusal by the API. It never reaches the page: the task that meets it says what it means. */
export class GmailHttpError extends Error {
  readonly status: number
  readonly reason: GmailErrorReason | undefined
  /** When Google wants to be asked again, where it says so. */
  readonly retryAfterMs: number | undefined

  constructor(status: number, reason?: GmailErrorReason, retryAfterMs?: number) {
    // The same text for every refusal, so callers must tell them apart by the fields.
    super('Gmail request failed.')
    this.name = 'GmailHttpError'
    this.status = status
    this.reason = reason
    this.retryAfterMs = retryAfterMs
  }
}

export function isHttpError(error: unknown, ...statuses: readonly number[]): boolean {
  return error instanceof GmailHttpError && statuses.includes(error.status)
}

/**
 * A 429 counts whatever its reason, a 403 only with one of the two rate reasons. A used-up daily
 * or request quota is not a rate limit here.
 */
export function isRateLimit({ status, reason }: GmailHttpError): boolean {
  return status === 429 || (status === 403 && (reason === 'userRateLimitExceeded' || reason === 'rateLimitExceeded'))
}

/** A refusal that may be about the one message that was asked for, not about the account's quota or sign-in. */
export function mayBeMessagesFault(error: unknown): error is GmailHttpError {
  if (!(error instanceof GmailHttpError)) return false
  const { status, reason } = error
  const forQuota = isRateLimit(error) || reason === 'dailyLimitExceeded' || reason === 'quotaExceeded'
  // A 403 without a known reason counts too, as does `domainPolicy`; 401, 404 and 429 don't.
  return status === 400 || status >= 500 || (status === 403 && !forQuota)
}

/**
 * The default also stands in for an undefined reason, so a 403 that says nothing we know still
 * gets a sentence.
 */
export function forbiddenMessage(reason: GmailErrorReason = 'forbidden'): string {
  return FORBIDDEN_MESSAGES[reason]
}

/** The failure in words for the user. */
export function toUserFacingGmailError(error: unknown, action: string): UserFacingError {
  // Words already meant for the user are kept, so an error may pass through here twice.
  if (isUserFacingError(error)) return error
  const message = error instanceof GmailHttpError ? refusalMessage(error) : undefined
  // A status without words of its own, such as 500, ends up here, so `action` must read as the
  // start of a sentence. The cause keeps the original error.
  return new UserFacingError(message ?? `${action} failed. Please try again.`, { cause: error })
}

function refusalMessage({ status, reason }: GmailHttpError): string | undefined {
  switch (status) {
    case 401:
      return GMAIL_LOGIN_FAILED_MESSAGE
    case 403:
      return forbiddenMessage(reason)
    case 404:
      return GONE_MESSAGE
    case 413:
      return TOO_LARGE_MESSAGE
    case 429:
      return RATE_LIMIT_MESSAGE
    default:
      return undefined
  }
}
