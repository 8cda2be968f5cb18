import type { MailAccount } from '../../shared/mail-account.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import { AccountService, type AccountsStore } from '../accounts/account-service.ts'
import type { SecretStore } from '../storage/secret-store.ts'
import { usesGmailApi } from './choose-transport.ts'
import { ImapService } from './imap/imap-service.ts'
import type { AttachmentActions, GmailApi, MailTransport, OAuthSignIn, SmtpSender } from './mail-transport.ts'

/** Everything that the main process has for mailboxes. */
export interface MailServices {
  readonly accounts: AccountService
  readonly imap: ImapService
  readonly smtp: SmtpSender
  readonly oauth?: OAuthSignIn
  readonly gmail?: GmailApi
  /** Only the desktop program has them. */
  readonly attachments?: AttachmentActions
}

export interface MailServicesOptions {
  readonly store: AccountsStore
  readonly secrets: SecretStore
  readonly smtp: SmtpSender
  readonly attachments?: AttachmentActions
}

export function createMailServices({ store, secrets, ...others }: MailServicesOptions): MailServices {
  const accounts = new AccountService(store, secrets)
  return { accounts, imap: new ImapService(accounts), ...others }
}

export async function shutdownMailServices({ oauth, imap, gmail }: MailServices): Promise<void> {
  oauth?.cancel()
  await Promise.all([imap.shutdown(), gmail?.shutdown()])
}

/** The way to the account's mail. */
export function transportOf(services: MailServices, account: MailAccount): MailTransport {
  return usesGmailApi(account) ? gmailApi(services) : services.imap
}

export function gmailApi({ gmail }: MailServices): GmailApi {
  if (gmail) return gmail
  throw new UserFacingError('Mail authorization is unavailable. Restart the app and try again.')
}
