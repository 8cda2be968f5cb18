import type { Endpoint, OAuthProvider } from '../../shared/providers.ts'

/** What an account signs in with: its password, or a current OAuth access token. */
export type MailCredential = string | { readonly accessToken: string }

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
