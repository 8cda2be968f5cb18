import type { Endpoint, OAuthProvider } from './providers.ts'

/** How a school's mailboxes are reached, and where that is known from. */
export interface SchoolMailConfig {
  readonly id: string
  readonly label: string
  readonly domains: readonly string[]
  readonly imap: Endpoint
  readonly smtp: Endpoint
  /** A template such as "%EMAILADDRESS%", or a hint in words where no template fits. */
  readonly username: string
  readonly authentication: 'password' | 'oauth2' | 'unsupported'
  readonly oauthProvider?: OAuthProvider
  readonly notes?: string
  readonly sourceUrl: string
  readonly verifiedAt: string
}
