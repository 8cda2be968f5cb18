/*
 * Describes what can be asked about mail accounts, as types alone, so nothing of it is left at run
 * time. The request map at the end ties each channel name to a function type: its parameters are
 * what the caller sends, its result is what comes back. The interfaces before it are those inputs
 * and answers.
 */
import type { MailAccount } from '../shared/mail-account.ts'
import type { Endpoint, OAuthProvider, RealProvider } from '../shared/providers.ts'
import type { SchoolMailConfig } from '../shared/school-mail-config.ts'

/**
 * The password is required, so an account that signs in through OAuth has its own way in,
 * 'accounts:oauth-connect', whose input has none.
 */
export interface AddAccountInput {
  readonly email: string
  readonly displayName?: string
  readonly password: string
  readonly provider: RealProvider
  readonly imap?: Endpoint
  readonly smtp?: Endpoint
  readonly username?: string
}

/** What is absent stays as it is; an empty text returns to the default. */
export interface UpdateAccountInput {
  readonly accountId: string
  readonly displayName?: string
  readonly label?: string
  readonly password?: string
  readonly username?: string
  readonly imap?: Endpoint
  readonly smtp?: Endpoint
}

export interface DiscoverSchoolMailInput {
  readonly schoolId: string
  readonly email: string
}

/**
 * The config can be read only after the status was found to be 'found'.
 */
export type SchoolDiscoveryResult =
  { readonly status: 'found'; readonly config: SchoolMailConfig } | { readonly status: 'not-found' }

export interface OAuthClientSettings {
  readonly provider: OAuthProvider
  /** Empty while the built-in registration is in force. */
  readonly clientId: string
  /**
   * Tells only that a secret is there. The secret itself travels one way, in OAuthConfigInput, and
   * has no field here.
   */
  readonly hasClientSecret: boolean
  readonly tenant: string
  readonly configured: boolean
  readonly source: 'settings' | 'environment' | 'application' | 'none'
}

export interface OAuthConfigInput {
  readonly provider: OAuthProvider
  /** Empty removes the saved registration. */
  readonly clientId: string
  readonly clientSecret?: string | null
  readonly tenant?: string
}

export interface OAuthConnectInput {
  readonly provider: OAuthProvider
  readonly email?: string
  /** The account to reconnect. */
  readonly accountId?: string
}

/**
 * Saving a registration answers the same full list as asking for the settings, so a caller can
 * replace what it shows without a second request.
 */
export interface AccountRequests {
  'accounts:list': () => MailAccount[]
  'accounts:school-discover': (input: DiscoverSchoolMailInput) => SchoolDiscoveryResult
  'accounts:add': (input: AddAccountInput) => MailAccount
  'accounts:update': (input: UpdateAccountInput) => MailAccount
  'accounts:remove': (accountId: string) => void
  'accounts:oauth-settings': () => OAuthClientSettings[]
  'accounts:oauth-config': (input: OAuthConfigInput) => OAuthClientSettings[]
  'accounts:oauth-connect': (input: OAuthConnectInput) => MailAccount
  'accounts:oauth-cancel': () => void
}
