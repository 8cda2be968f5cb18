/*
 * Turns each failure into a sentence twice, once for a password account and once for an OAuth
 * account. The first may quote the server and keeps the error as its cause; the second must do
 * neither.
 */
import { expect, test } from 'vitest'
import { LOGIN_FAILED_MESSAGE, OAUTH_SMTP_LOGIN_FAILED_MESSAGE } from '../../../shared/login-failures.ts'
import { toUserFacingSmtpError } from './smtp-errors.ts'

/**
 * Status 552 alone doesn't lead here: 5.3.4 does, while 5.7.0 and 5.2.2 give the general
 * rejection.
 */
const TOO_LARGE = 'This message is too large for your mail server. Remove some attachments and try again.'
const OFFLINE = 'Could not reach the outgoing mail server. Check your internet connection and the server name.'

// Each row holds the failure, the sentence with a password and the sentence with OAuth. The four
// mapped rows must blame neither login nor recipients: 454 and 452 are temporary, and the other
// two concern the sender, even when the server says so only at `RCPT TO`. `ENETUNREACH` outweighs
// the code `ESOCKET`, an unknown code falls back on status 535, and a reply of 300 characters is
// cut to 200.
test.each([
  [
    { code: 'EMESSAGE', responseCode: 552, response: '552 5.3.4 Too big' },
    `${TOO_LARGE} The server said: 552 5.3.4 Too big`,
    TOO_LARGE
  ],
  [
    { code: 'EMESSAGE', responseCode: 552, response: '552 5.7.0 Blocked file' },
    'The server rejected the message. The server said: 552 5.7.0 Blocked file',
    'The server rejected the message.'
  ],
  [
    { code: 'EMESSAGE', responseCode: 552, response: '552 5.2.2 Mailbox full' },
    'The server rejected the message. The server said: 552 5.2.2 Mailbox full',
    'The server rejected the message.'
  ],
  [
    { code: 'EMESSAGE', responseCode: 554, response: '554 Spam' },
    'The server rejected the message. The server said: 554 Spam',
    'The server rejected the message.'
  ],
  ...[
    { code: 'EAUTH', responseCode: 454, response: '454 Temporary authentication failure' },
    { code: 'EENVELOPE', command: 'MAIL FROM', responseCode: 550, response: '550 Not yours' },
    { code: 'EENVELOPE', command: 'RCPT TO', responseCode: 553, response: '553 Sender address rejected' },
    { code: 'EENVELOPE', command: 'RCPT TO', responseCode: 452, response: '452 Insufficient system storage' }
  ].map((failure): [object, string, string] => [
    failure,
    `Sending failed. The server said: ${failure.response}`,
    'Sending failed. Please try again.'
  ]),
  [{ code: 'ESOCKET', originalCode: 'ENETUNREACH' }, OFFLINE, OFFLINE],
  [{ code: 'EODD', responseCode: 535 }, LOGIN_FAILED_MESSAGE, OAUTH_SMTP_LOGIN_FAILED_MESSAGE],
  [
    { code: 'EPROTOCOL', response: 'x'.repeat(300) },
    `Sending failed. The server said: ${'x'.repeat(200)}`,
    'Sending failed. Please try again.'
  ]
])('%o is told, though not what an OAuth server said', (details, withPassword, withOauth) => {
  // Has to be a real `Error`, because the details of anything else are ignored.
  const error = Object.assign(new Error('Failed'), details)
  expect(toUserFacingSmtpError(error, 'Sending', false)).toMatchObject({ message: withPassword, cause: error })
  const told = toUserFacingSmtpError(error, 'Sending', true)
  expect(told.message).toBe(withOauth)
  expect(told.cause).toBeUndefined()
})
