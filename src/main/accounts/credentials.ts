import type { Endpoint, OAuthProvider } from '../../shared/providers.ts'

/** What an account signs in with: its password, or a current OAuth access token. */
export type MailCredential = string | TokenCredential

export interface TokenCredential {
  readonly accessToken: string
  /** Gives this token up and answers a new one. Absent while an account is being added: its token is new. */
  readonly renew?: () => Promise<TokenCredential>
}

/** What a finished OAuth sign-in brings along for the account that it is meant for. */
export interface OAuthGrant {
  readonly provider: OAuthProvider
  /** The mailbox address, verified by the provider. */
  readonly email: string
  readonly displayName: string
  /** Stored as it is: whoever refreshes the token later knows the rest of it. */
  readonly tokens: { readonly accessToken: string }
  /** Takes the place of the preset's outgoing server. */
  readonly smtp?: Endpoint
}

/** A token may end before its time, as when the clock was set back: one that is refused is replaced, once. */
export async function withRenewal<Credential extends MailCredential, Result>(
  credential: Credential,
  isRefusal: (error: unknown) => boolean,
  use: (credential: Credential | TokenCredential) => Promise<Result>
): Promise<Result> {
  try {
    return await use(credential)
  } catch (error) {
    if (typeof credential === 'string' || !credential.renew || !isRefusal(error)) throw error
    return use(await credential.renew())
  }
}
