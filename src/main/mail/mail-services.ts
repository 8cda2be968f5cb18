/*
 * Builds the services that mailboxes need, shuts them down and picks the transport for an account.
 * The account service stands between the others: it gets its OAuth tokens through a callback, and
 * the IMAP and Gmail services are built on it. Both of these serve as transports, and which one is
 * used depends on the account alone.
 */
import type { MailAccount } from '../../shared/mail-account.ts'
import { AccountService, type AccountsStore } from '../accounts/account-service.ts'
import type { OpenExternal } from '../accounts/oauth/browser-sign-in.ts'
import { OAuthService } from '../accounts/oauth/oauth-service.ts'
import type { SecretStore } from '../storage/secret-store.ts'
import { chooseGmailApi } from './choose-transport.ts'
import { GmailApiService } from './gmail/gmail-api-service.ts'
import { ImapService } from './imap/imap-service.ts'
import type { AttachmentActions, MailTransport } from './mail-transport.ts'
import { SendsUnderWay } from './sending/sends-under-way.ts'
import { SentCopies, type SentCopyOptions } from './sending/sent-copies.ts'
import { SmtpService } from './smtp/smtp-service.ts'

/** Everything that the main process has for mailboxes. */
export interface MailServices {
  readonly accounts: AccountService
  readonly imap: ImapService
  readonly smtp: SmtpService
  readonly sends: SendsUnderWay
  readonly sentCopies: SentCopies
  readonly oauth: OAuthService
  readonly gmail: GmailApiService
  /** Only the desktop program has them. */
  readonly attachments?: AttachmentActions
}

export interface MailServicesOptions {
  readonly store: AccountsStore
  readonly secrets: SecretStore
  readonly sentCopies: SentCopyOptions
  /** Shared with whoever decides when the program ends. */
  readonly sends?: SendsUnderWay
  /** Opens an address in the system's browser, where mailboxes are signed in. */
  readonly openExternal?: OpenExternal
  readonly attachments?: AttachmentActions
}

export function createMailServices({
  store,
  secrets,
  sentCopies,
  openExternal,
  ...others
}: MailServicesOptions): MailServices {
  const oauth = new OAuthService(secrets, openExternal && { openExternal })
  // The OAuth service has to exist by now, since the callback below asks it for a token each time
  // it is called.
  const accounts = new AccountService(store, secrets, {
    getOAuthAccessToken: (accountId, refused) => oauth.getAccessToken(accountId, refused)
  })
  const imap = new ImapService(accounts)
  // The remaining options are spread last, so a `sends` from the caller replaces the one made
  // here, and both sides then see the same sends.
  return {
    accounts,
    imap,
    smtp: new SmtpService(),
    sends: new SendsUnderWay(),
    sentCopies: new SentCopies(accounts, imap, sentCopies),
    oauth,
    gmail: new GmailApiService(accounts),
    ...others
  }
}

export async function shutdownMailServices({ oauth, imap, gmail }: MailServices): Promise<void> {
  oauth.cancel()
  // Both shutdowns start at once. If one fails, this rejects without waiting for the other.
  await Promise.all([imap.shutdown(), gmail.shutdown()])
}

/** The way to the account's mail. */
export function transportOf(services: MailServices, account: MailAccount): MailTransport {
  return chooseGmailApi(account) ? services.gmail : services.imap
}
