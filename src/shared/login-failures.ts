export const LOGIN_FAILED_MESSAGE = 'Login failed: check the email address and app password'

export const OAUTH_IMAP_LOGIN_FAILED_MESSAGE =
  'The incoming mail server rejected IMAP authorization. For Outlook.com or Hotmail, open Outlook Settings → Mail → ' +
  'Forwarding and IMAP, enable “Let devices and apps use IMAP”, save, then try again. For work or school accounts, ' +
  'ask your administrator to check IMAP access.'

export const OAUTH_SMTP_LOGIN_FAILED_MESSAGE =
  'The outgoing mail server rejected SMTP authorization. Reconnect the account and allow sending mail. For work or ' +
  'school mailboxes, ask your administrator whether SMTP AUTH is enabled.'

/** Nothing but a new password or sign-in ends such a failure, and the user gives it in Settings → Account. */
export function needsNewSignIn(sentence: string): boolean {
  const isRefused = sentence === LOGIN_FAILED_MESSAGE || sentence === OAUTH_IMAP_LOGIN_FAILED_MESSAGE
  return isRefused || sentence.includes('in Settings → Account')
}
