import type { MessageReference } from '../../bridge/mail.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import { usesOAuth } from '../accounts/account-record.ts'
import { RECONNECT_GMAIL_MESSAGE } from '../accounts/account-service.ts'

/** Whether the account's mail goes through the Gmail API in place of IMAP and SMTP. */
export function chooseGmailApi(account: MailAccount): boolean {
  const gmailApi = account.mailTransport === 'gmail-api'
  if (account.provider === 'gmail' && usesOAuth(account)) {
    if (!gmailApi) throw new UserFacingError(RECONNECT_GMAIL_MESSAGE)
    return true
  }
  if (!gmailApi) return false
  throw new UserFacingError('This account has invalid mail transport settings. Reconnect it in Settings → Account.')
}

/** Refuses a reference that was made while the account was read the other way. */
export function assertMessageReference(
  account: MailAccount,
  { uid, uidValidity, gmailMessageId }: MessageReference
): void {
  if (!chooseGmailApi(account)) {
    if (gmailMessageId === undefined && uid >= 1) return
    throw new UserFacingError('This message has an invalid IMAP reference. Sync the account and try again.')
  }
  if (gmailMessageId === undefined) {
    throw new UserFacingError('This Gmail message is missing its server identifier. Sync the account and try again.')
  }
  if (uid !== 0 || uidValidity !== 0) {
    throw new UserFacingError('This Gmail message has an invalid reference. Sync the account and try again.')
  }
}
