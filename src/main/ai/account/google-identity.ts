import { sameEmail } from '../../../shared/email-address.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { usesOAuth } from '../../accounts/account-record.ts'
import type { GoogleSignInResult } from '../../accounts/oauth/id-token.ts'
import type { OAuthClientConfig } from '../../accounts/oauth/oauth-client.ts'
import type { MailServices } from '../../mail/mail-services.ts'
import { AiUserError } from '../errors.ts'
import { throwIfCancelled, untilAborted } from './cancellation.ts'

const GOOGLE_NOT_BUILT_MESSAGE = "This copy of Pelliwick can't sign in with Google."

export interface IdentityWish {
  /** Asks in the browser even where a mailbox could answer. */
  readonly browser?: boolean
  readonly email?: string
}

/** Gets Google's word for who the user is. The service accepts it only if it was given to the program's own client. */
export class GoogleIdentity {
  private readonly client: OAuthClientConfig | null
  private readonly mail: Pick<MailServices, 'accounts' | 'oauth'>

  constructor(client: OAuthClientConfig | null, mail: Pick<MailServices, 'accounts' | 'oauth'>) {
    this.client = client
    this.mail = mail
  }

  get available(): boolean {
    return this.client !== null
  }

  /** Whether the mailbox's own grant can vouch for the user, without a browser. */
  covers(account: MailAccount): boolean {
    if (!this.client || account.provider !== 'gmail' || !usesOAuth(account)) return false
    return this.mail.oauth.grantClientId(account.id) === this.client.clientId
  }

  /** Those that it covers, the first connected first. */
  mailboxes(): MailAccount[] {
    return this.mail.accounts
      .list()
      .filter((account) => this.covers(account))
      .sort((a, b) => a.createdAt - b.createdAt)
  }

  async idToken({ browser, email }: IdentityWish, signal: AbortSignal): Promise<GoogleSignInResult> {
    const { client } = this
    const { oauth } = this.mail
    if (!client) throw new AiUserError(GOOGLE_NOT_BUILT_MESSAGE)
    const mailbox = !browser && this.mailboxes().find((each) => email === undefined || sameEmail(each.email, email))
    const known = mailbox && (await untilAborted(signal, oauth.googleIdToken(mailbox.id, client.clientId)))
    throwIfCancelled(signal)
    const identity = known || (await oauth.signInWithGoogle(client, email))
    throwIfCancelled(signal)
    return identity
  }

  /** A mailbox that is being connected in the browser is left alone. */
  cancel(): void {
    this.mail.oauth.cancelGoogleSignIn()
  }
}
