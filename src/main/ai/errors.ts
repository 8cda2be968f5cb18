import { isUserFacingError, UserFacingError } from '../../shared/user-facing-error.ts'

export const GENERIC_MESSAGE = 'Something went wrong talking to the AI service. Please try again.'
const CANCELLED_MESSAGE = 'The request was cancelled.'

/** What went wrong. The kind decides about retries, pauses and signing out; the user sees only the sentence. */
export type AiErrorKind =
  | 'auth'
  | 'credentials'
  | 'email-taken'
  | 'code'
  | 'code-expired'
  | 'email-failed'
  | 'email-unavailable'
  | 'disabled'
  | 'account-unconfirmed'
  | 'google-link'
  | 'google-mismatch'
  | 'google'
  | 'google-unavailable'
  | 'quota'
  | 'rate'
  | 'busy'
  | 'filter'
  | 'input'
  | 'unavailable'
  | 'server'
  | 'timeout'
  | 'billing'
  | 'promo'
  | 'network'
  | 'truncated'
  | 'bad-response'
  | 'declined'
  | 'other'

const RETRYABLE: readonly AiErrorKind[] = ['busy', 'server', 'network']

/** What goes wrong with one mail alone: the next may fare better, but this one wouldn't. */
export const ABOUT_THE_MAIL: readonly AiErrorKind[] = ['filter', 'truncated', 'bad-response', 'declined', 'input']

export class AiUserError extends UserFacingError {
  constructor(message: string) {
    super(message)
    this.name = 'AiUserError'
  }
}

export interface ErrorDetails {
  readonly code?: string | undefined
  /** Absent for failures that were found on this side. */
  readonly status?: number | undefined
  /** The other side's own words or the network's, for the log. */
  readonly detail?: string | undefined
  /** The field of the request that a provider refused. */
  readonly param?: string | undefined
  /** How long the other side wants to be left alone. */
  readonly retryAfterMs?: number | undefined
}

/** Never has a `cause`: the console would print it, and that of a failed request may quote a key or a token. */
export class ServiceError extends AiUserError implements ErrorDetails {
  readonly kind: AiErrorKind
  readonly code: string | undefined
  readonly status: number | undefined
  readonly detail: string | undefined
  readonly param: string | undefined
  readonly retryAfterMs: number | undefined

  constructor(kind: AiErrorKind, message: string, { code, status, detail, param, retryAfterMs }: ErrorDetails = {}) {
    super(message)
    this.name = 'ServiceError'
    this.kind = kind
    this.code = code
    this.status = status
    this.detail = detail
    this.param = param
    this.retryAfterMs = retryAfterMs
  }
}

/** Whether it is a service error of one of these kinds. */
export function isServiceError(error: unknown, ...kinds: readonly AiErrorKind[]): error is ServiceError {
  return error instanceof ServiceError && kinds.includes(error.kind)
}

export function isRetryable(error: unknown): boolean {
  return isServiceError(error, ...RETRYABLE)
}

/** The service will have nothing more to do with the session that got this answer. */
export function endsSession(error: unknown): boolean {
  return isServiceError(error, 'auth', 'disabled')
}

export function abortError(): Error {
  return new DOMException(CANCELLED_MESSAGE, 'AbortError')
}

export function isAbortError(error: unknown): boolean {
  return error instanceof Error && error.name === 'AbortError'
}

/** The one sentence that the user hears of a failure. */
export function friendlyMessage(error: unknown): string {
  if (isUserFacingError(error)) return error.message
  return isAbortError(error) ? CANCELLED_MESSAGE : GENERIC_MESSAGE
}

export function logAiError(context: string, error: unknown): void {
  console.error(`[ai] ${context}:`, describeAiError(error))
}

/** Chosen fields alone: whatever else hangs on an error may hold a part of the request. */
export function describeAiError(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  if (!(error instanceof ServiceError)) return error.stack ?? error.message
  const { kind, status, code, param, detail, message } = error
  return `${message} ${JSON.stringify({ kind, status, code, param, detail })}`
}

/** The text without these, whether they stand in it plainly or quoted from JSON. */
export function scrub(text: string, ...secrets: readonly string[]): string {
  return secrets
    .flatMap((secret) => [secret, JSON.stringify(secret).slice(1, -1)])
    .filter((secret) => secret !== '')
    .sort((a, b) => b.length - a.length)
    .reduce((rest, secret) => rest.replaceAll(secret, '[key]'), text)
}

/** Why a request could not be made or read, fit for the log. `fetch` keeps the real reason in its error's cause. */
export function networkDetail(error: unknown, secret = ''): string {
  if (!(error instanceof Error)) return scrub(String(error), secret)
  return scrub(error.cause instanceof Error ? `${error.message}: ${error.cause.message}` : error.message, secret)
}
