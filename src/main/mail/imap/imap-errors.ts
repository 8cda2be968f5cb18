import type { ImapFlow, ImapFlowError } from 'imapflow'
import { LOGIN_FAILED_MESSAGE, OAUTH_IMAP_LOGIN_FAILED_MESSAGE } from '../../../shared/login-failures.ts'
import { serverSaid } from '../../../shared/server-said.ts'
import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'

export const CANCELLED_MESSAGE = 'This download was cancelled.'

/** The connection is gone, whatever the operation was about. */
const CONNECTION_ERROR_CODES: ReadonlySet<string> = new Set([
  'NoConnection',
  'EConnectionClosed',
  'StateLogout',
  'ETIMEOUT',
  'ECONNRESET',
  'EPIPE'
])

const TIMEOUT_CODES: ReadonlySet<string> = new Set([
  'ETIMEDOUT',
  'ETIMEOUT',
  'CONNECT_TIMEOUT',
  'GREETING_TIMEOUT',
  'UPGRADE_TIMEOUT'
])

/** The server took the connection and ended it; the second name only says that it was a secure one. */
const HUNG_UP_CODES: ReadonlySet<string> = new Set(['ClosedAfterConnectText', 'ClosedAfterConnectTLS'])

/** Any other code gives another reason for refusing a login (RFC 5530). */
const WRONG_LOGIN_CODES: ReadonlySet<string> = new Set(['', 'AUTHENTICATIONFAILED', 'AUTHORIZATIONFAILED'])
/** How servers without such codes say that they are busy or closed. */
const BUSY_TEXT = /(?:too many (?:\w+ )?|number of )(?:connections|sessions)|temporar|unavailable|maintenance/i

const TLS_CODE = /CERT|TLS|SSL|SELF_SIGNED|UNABLE_TO_VERIFY/i

type Failure = Partial<ImapFlowError>

export function isConnectionError(error: unknown): boolean {
  return CONNECTION_ERROR_CODES.has(failureOf(error).code ?? '')
}

/** The server has answered a command with no, and not because it was asked too fast. */
export function isRefusal(error: unknown): boolean {
  const { responseStatus, code } = failureOf(error)
  return (responseStatus === 'NO' || responseStatus === 'BAD') && code !== 'ETHROTTLE'
}

/** Whether it is the password or token that the server doesn't take. */
export function isLoginRefused(error: unknown): boolean {
  const { authenticationFailed, serverResponseCode = '', responseText = '' } = failureOf(error)
  if (serverResponseCode === 'AUTHENTICATIONFAILED') return true
  return authenticationFailed === true && WRONG_LOGIN_CODES.has(serverResponseCode) && !BUSY_TEXT.test(responseText)
}

/**
 * Some of the client's commands answer a refusal and a lost connection alike, with `false`. A lost one has
 * to be known as such: the operation is then tried again on a new connection.
 */
export function assertConnected(client: ImapFlow): void {
  if (!client.usable) throw Object.assign(new Error('The connection was lost.'), { code: 'NoConnection' })
}

/**
 * One sentence for the user about any failure. What an OAuth sign-in says to the server and hears from it
 * stays out of sentence and log.
 */
export function toUserFacingImapError(error: unknown, action: string, oauth: boolean): UserFacingError {
  if (isUserFacingError(error)) return error
  return new UserFacingError(messageFor(failureOf(error), action, oauth), oauth ? {} : { cause: error })
}

function messageFor(failure: Failure, action: string, oauth: boolean): string {
  const { code = '' } = failure
  if (isLoginRefused(failure)) {
    return oauth ? OAUTH_IMAP_LOGIN_FAILED_MESSAGE : LOGIN_FAILED_MESSAGE
  }
  if (code === 'ENOTFOUND' || code === 'EAI_AGAIN') {
    return 'Could not reach the mail server. Check your internet connection and the server name.'
  }
  if (code === 'ECONNREFUSED') return 'The mail server refused the connection. Check the server name and port.'
  if (TIMEOUT_CODES.has(code)) return 'The mail server did not respond in time. Please try again.'
  if (failure.tlsFailed || (TLS_CODE.test(code) && !HUNG_UP_CODES.has(code))) {
    return 'A secure connection to the mail server could not be established.'
  }
  if (code === 'ETHROTTLE') return 'The mail server is rate limiting requests. Wait a moment and try again.'
  if (failure.mailboxMissing) return 'That folder no longer exists on the server.'

  const reason = oauth ? '' : serverSaid(failure.responseText ?? failure.reason)
  return `${action} failed.${reason || ' Please try again.'}`
}

function failureOf(error: unknown): Failure {
  return error instanceof Error ? error : {}
}
