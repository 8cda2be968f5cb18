import type { NodemailerError } from 'nodemailer'
import { LOGIN_FAILED_MESSAGE, OAUTH_SMTP_LOGIN_FAILED_MESSAGE } from '../../../shared/login-failures.ts'
import { serverSaid } from '../../../shared/server-said.ts'
import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'
import { TOO_LARGE_MESSAGE } from '../failures.ts'

/** What servers answer to a login that they refuse. */
const LOGIN_REFUSED: readonly (number | undefined)[] = [534, 535]
const STORAGE_EXCEEDED = 552
/** The same status also tells of a mailbox without room for any mail, and of files that are forbidden (RFC 3463). */
const NOT_ITS_SIZE = /\b5\.(?:2\.2|7\.\d+)\b/
/** Why no connection was made: the client still knows the server's address, but the computer is on no network. */
const NO_NETWORK = /^E(NET|HOST)(UNREACH|DOWN)$/

type Failure = Partial<NodemailerError>

/**
 * One sentence for the user about any failure. What an OAuth sign-in says to the server and hears from it
 * stays out of sentence and log.
 */
export function toUserFacingSmtpError(error: unknown, action: string, oauth: boolean): UserFacingError {
  if (isUserFacingError(error)) return error
  const failure: Failure = error instanceof Error ? error : {}
  return new UserFacingError(messageFor(failure, action, oauth), oauth ? {} : { cause: error })
}

/** By its sentence, as the failure of an OAuth sign-in keeps nothing else. */
export function isTokenRefused(error: unknown): boolean {
  return isUserFacingError(error) && error.message === OAUTH_SMTP_LOGIN_FAILED_MESSAGE
}

function messageFor(failure: Failure, action: string, oauth: boolean): string {
  const loginFailed = oauth ? OAUTH_SMTP_LOGIN_FAILED_MESSAGE : LOGIN_FAILED_MESSAGE
  const reason = oauth ? '' : serverSaid(failure.response)
  const failed = `${action} failed.${reason || ' Please try again.'}`
  switch (NO_NETWORK.test(failure.originalCode ?? '') ? 'EDNS' : failure.code) {
    case 'EAUTH':
      return isForTheMoment(failure) ? failed : loginFailed
    case 'EDNS':
    case 'ENOTFOUND':
      return 'Could not reach the outgoing mail server. Check your internet connection and the server name.'
    case 'ETIMEDOUT':
      return 'The outgoing mail server did not respond in time. Please try again.'
    case 'ECONNECTION':
    case 'ESOCKET':
    case 'ECONNREFUSED':
      return 'Could not connect to the outgoing mail server. Check the server name and port.'
    case 'ETLS':
      return 'A secure connection to the outgoing mail server could not be established.'
    case 'EENVELOPE':
      if (!blamesRecipients(failure)) return isSizeRejection(failure) ? TOO_LARGE_MESSAGE + reason : failed
      return `The server rejected the recipients. Check the email addresses and try again.${reason}`
    case 'EMESSAGE':
      return (isSizeRejection(failure) ? TOO_LARGE_MESSAGE : 'The server rejected the message.') + reason
    default:
      if (LOGIN_REFUSED.includes(failure.responseCode)) return loginFailed
      if (isSizeRejection(failure)) return TOO_LARGE_MESSAGE + reason
      return failed
  }
}

function isForTheMoment({ responseCode = 0 }: Failure): boolean {
  return responseCode >= 400 && responseCode < 500
}

/** Many servers wait for the first recipient before they say that they refuse the sender. */
function blamesRecipients(failure: Failure): boolean {
  const { command, response = '' } = failure
  return command !== 'MAIL FROM' && command !== 'DATA' && !isForTheMoment(failure) && !/\bsender\b(?!@)/i.test(response)
}

/** Said by the server, or by the client when the server has told its limit. */
function isSizeRejection({ responseCode, response = '', message = '' }: Failure): boolean {
  return (
    (responseCode === STORAGE_EXCEEDED && !NOT_ITS_SIZE.test(response)) || /size larger than allowed/i.test(message)
  )
}
