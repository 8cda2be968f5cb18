/*
 * Turns a refusal or failure of the AI service into a ServiceError with a kind for the program and
 * a sentence for the user. For an answered request the kind is settled first, from the code and
 * then the HTTP status. The sentence follows from the kind: the service's own words where they are
 * allowed and fit, otherwise a fixed one. The remaining builders cover failures with no such
 * answer to go by, such as a lost connection or an unreadable response, and set their kind
 * directly. Nothing here keeps state.
 */
import { lookup } from '../../shared/lookup.ts'
import { isQuotaMessage } from '../../shared/quota-message.ts'
import { type AiErrorKind, ServiceError } from './errors.ts'
import type { ErrorFields } from './json.ts'

/**
 * Several codes may share a kind, and they then share its fixed sentence too. A code missing here
 * isn't an error: the status decides instead, so a new code needs an entry only if its status
 * would give the wrong kind.
 */
const CODE_KINDS: Readonly<Record<string, AiErrorKind>> = {
  unauthorized: 'auth',
  invalid_credentials: 'credentials',
  email_taken: 'email-taken',
  invalid_code: 'code',
  code_expired: 'code-expired',
  email_send_failed: 'email-failed',
  email_unavailable: 'email-unavailable',
  account_disabled: 'disabled',
  account_unconfirmed: 'account-unconfirmed',
  google_link_required: 'google-link',
  google_account_mismatch: 'google-mismatch',
  google_token_invalid: 'google',
  google_unreachable: 'google',
  google_unavailable: 'google-unavailable',
  quota_exceeded: 'quota',
  rate_limited: 'rate',
  upstream_rate_limited: 'rate',
  upstream_busy: 'busy',
  content_filter: 'filter',
  input_too_large: 'input',
  payload_too_large: 'input',
  invalid_request: 'input',
  bad_request: 'input',
  model_not_allowed: 'input',
  upstream_unavailable: 'unavailable',
  upstream_error: 'server',
  upstream_unreachable: 'server',
  upstream_timeout: 'timeout',
  billing_unavailable: 'billing',
  billing_configuration_error: 'billing',
  billing_invalid_response: 'billing',
  billing_subscription_exists: 'billing',
  billing_checkout_pending: 'billing',
  billing_customer_missing: 'billing',
  billing_subscription_missing: 'billing',
  billing_plan_current: 'billing',
  billing_pack_unknown: 'billing',
  promo_invalid: 'promo',
  promo_expired: 'promo',
  promo_used_up: 'promo',
  promo_already_used: 'promo',
  promo_own_code: 'promo',
  promo_referral_used: 'promo',
  promo_new_customers_only: 'promo',
  promo_not_applicable: 'promo',
  promo_unavailable: 'promo'
}

/**
 * Consulted only when the code gives no kind. 504 has to be listed, because the general rule for
 * 500 and above would make it 'server'; a 502 without a known code does end up there.
 */
const STATUS_KINDS: Readonly<Record<number, AiErrorKind>> = {
  401: 'auth',
  402: 'quota',
  403: 'disabled',
  429: 'rate',
  504: 'timeout'
}

/**
 * The `satisfies` clause rejects a key that is no error kind but doesn't ask for all of them, so a
 * kind without a sentence still compiles. `messageFor` then falls back to a sentence that names
 * the code or status, as it does for 'other'.
 */
export const SERVICE_MESSAGES = {
  auth: 'Your Pelliwick AI session has expired. Sign in again in Settings → Account.',
  credentials: 'Incorrect email or password.',
  'email-taken': 'An account with this email already exists. Sign in instead.',
  code: "That code isn't right. Check the email and try again.",
  'code-expired': 'That code has expired. Send a new code.',
  'email-failed': "Pelliwick couldn't send the email. Try again in a few minutes.",
  'email-unavailable': "Password reset isn't available on this Pelliwick service.",
  disabled: 'This Pelliwick AI account is disabled.',
  'account-unconfirmed': 'An account with this email already exists. Sign in with its password, or reset the password.',
  'google-link':
    'An account with this email already exists. Enter its password once to sign in with Google from now on.',
  'google-mismatch': 'This Pelliwick AI account uses a different Google account. Continue with that one.',
  google: "Google sign-in couldn't be confirmed. Please try again.",
  'google-unavailable': "Signing in with Google isn't available on this Pelliwick service.",
  quota: 'You have used this month’s Pelliwick AI quota. It resets at the start of next month.',
  rate: 'Pelliwick AI is getting too many requests. Try again shortly.',
  busy: 'The AI model is busy right now. Try again shortly.',
  filter: "The AI provider's content filter blocked this email.",
  input: 'Pelliwick AI could not process this request.',
  unavailable: 'Pelliwick AI is temporarily unavailable. Please try again later.',
  server: 'Pelliwick AI is temporarily unavailable. Please try again in a moment.',
  timeout: 'Pelliwick AI took too long to respond. Please try again.',
  billing: 'Memberships can’t be bought right now. Please try again later.',
  promo: 'This code can’t be used. Check it and try again.'
} as const satisfies Partial<Record<AiErrorKind, string>>

/** Of these the service knows more than a fixed sentence can tell. */
const SERVICE_WORDED: readonly AiErrorKind[] = ['quota', 'input', 'billing', 'promo']
/**
 * A longer message is dropped whole rather than cut, and the fixed sentence takes its place.
 */
const MAX_SERVICE_MESSAGE_CHARS = 300

/** The error for a refusal of the service. */
export function serviceApiError(fields: ErrorFields): ServiceError {
  const { status, code, message, retryAfterMs } = fields
  const kind = kindFor(fields)
  // Needs the kind first, since that decides whether the service's words may be shown at all.
  const sentence = serviceWording(kind, message) ?? messageFor(kind, status, code)
  // The service's message is kept as `detail` even when the user gets a fixed sentence.
  return new ServiceError(kind, sentence, { code, status, detail: message, retryAfterMs })
}

export function serviceNetworkError(detail: string): ServiceError {
  return new ServiceError('network', 'Could not reach Pelliwick AI. Check your internet connection.', { detail })
}

/**
 * Has the same kind and sentence as an answer with status 504 or code `upstream_timeout`, so
 * callers needn't tell them apart.
 */
export function serviceTimeoutError(): ServiceError {
  return new ServiceError('timeout', SERVICE_MESSAGES.timeout)
}

export function serviceBadResponse(): ServiceError {
  return new ServiceError(
    'bad-response',
    'Pelliwick AI returned a response Pelliwick could not read. Please try again.'
  )
}

export function serviceFilterError(): ServiceError {
  return new ServiceError('filter', SERVICE_MESSAGES.filter)
}

/**
 * A missing code counts as an empty one. The check for a foreign answer has to come before the
 * tables, which would turn a 401 into 'auth' and tell the user that the session has expired.
 */
function kindFor({ status, code = '', isForeign }: ErrorFields): AiErrorKind {
  // Only the service itself can refuse a session.
  if (isForeign && (status === 401 || status === 403)) return 'server'
  // The code wins over the status: a 403 with `quota_exceeded` is 'quota', while a bare 403 is
  // 'disabled'. With neither known, 503 gives 'server' and 418 gives 'other'.
  return lookup(CODE_KINDS, code) ?? STATUS_KINDS[status] ?? (status >= 500 ? 'server' : 'other')
}

function messageFor(kind: AiErrorKind, status: number, code: string | undefined): string {
  // Looked at by code because `google_token_invalid` has the same kind, and its sentence doesn't
  // say that the connection was the trouble.
  if (code === 'google_unreachable')
    return "Pelliwick couldn't reach Google to confirm the sign-in. Try again in a minute."
  return (
    lookup<string>(SERVICE_MESSAGES, kind) ??
    `Pelliwick AI returned an error (${code ?? `HTTP ${status}`}). Please try again.`
  )
}

/**
 * Undefined means that the caller should use its fixed sentence. That is the answer for a kind
 * outside `SERVICE_WORDED`, for a blank message and for one of more than 300 characters after
 * trimming.
 */
function serviceWording(kind: AiErrorKind, message = ''): string | undefined {
  const said = message.trim()
  // The page must know it for a used-up quota, and the user is never told about that in tokens.
  if (kind === 'quota' && (!isQuotaMessage(said) || /\btokens?\b/i.test(said))) return undefined
  return SERVICE_WORDED.includes(kind) && said !== '' && said.length <= MAX_SERVICE_MESSAGE_CHARS ? said : undefined
}
