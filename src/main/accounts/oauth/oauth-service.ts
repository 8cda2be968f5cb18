import type { JWTPayload } from 'jose'
import type { OAuthConnectInput } from '../../../bridge/accounts.ts'
import { isValidEmail, nameFromEmail, sameEmail } from '../../../shared/email-address.ts'
import type { OAuthProvider } from '../../../shared/providers.ts'
import { cutText } from '../../../shared/text.ts'
import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'
import type { SecretStore } from '../../storage/secret-store.ts'
import { oauthTokenKey } from '../account-record.ts'
import type { OAuthGrant } from '../credentials.ts'
import { BrowserSignIn, type BrowserSignInOptions, type OpenExternal } from './browser-sign-in.ts'
import { describeIdToken, type GoogleSignInResult, type VerifyIdentity, verifyOAuthIdentity } from './id-token.ts'
import { type CallbackTexts, OAUTH_CANCELLED } from './oauth-callback.ts'
import type { OAuthClientConfig } from './oauth-client.ts'
import { OAuthConfig } from './oauth-config.ts'
import {
  GOOGLE_IDENTITY_SCOPES,
  MICROSOFT_CONSUMER_TENANT,
  OAUTH_SCOPES,
  OFFICE_365_SMTP,
  providerName
} from './oauth-providers.ts'
import { needsNewGmailGrant, type OAuthTokens, parseTokens, refreshedTokens } from './oauth-tokens.ts'
import { requestTokens, splitScopes, type TokenResponse } from './token-request.ts'

const MAILBOX_TEXT: CallbackTexts = {
  received:
    'Browser authorization received. Return to Pelliwick to finish connecting your mailbox. Pelliwick will check ' +
    'incoming and outgoing mail access before adding the account. You can close this page.',
  declined: 'Mail access was declined. Sign in again and allow mail access.'
}

const GOOGLE_SIGN_IN_TEXT: CallbackTexts = {
  received: 'Google sign-in received. Return to Pelliwick to finish signing in. You can close this page.',
  declined: 'Google sign-in was cancelled.'
}

const BUSY_MESSAGE = 'Another sign-in is in progress. Finish or cancel it first.'

/** A token that ends within this time is refreshed first: it has to last for the work ahead. */
const MIN_TOKEN_LIFE_MS = 60_000
const MAX_NAME_CHARS = 200

export interface OAuthOptions extends BrowserSignInOptions {
  /** Opens an address in the system's browser. */
  readonly openExternal?: OpenExternal
  readonly now?: () => number
  readonly verifyIdentity?: VerifyIdentity
}

/** Takes a grant that the provider confirmed, checks the mailbox with it and keeps it. */
export type CompleteSignIn<Result> = (grant: OAuthGrant, signal: AbortSignal) => Promise<Result>

/**
 * Connects Google and Microsoft mailboxes in the user's browser and keeps their access tokens fresh. No token
 * ever reaches the page, a message or the log.
 */
export class OAuthService {
  readonly config: OAuthConfig
  private readonly secrets: SecretStore
  private readonly options: OAuthOptions
  private readonly browser: BrowserSignIn
  private readonly now: () => number
  private readonly verifyIdentity: VerifyIdentity
  private readonly refreshing = new Map<string, Promise<string>>()
  /** Raised whenever an account's grant is replaced or removed: refreshes begun before must not be saved. */
  private readonly versions = new Map<string, number>()

  constructor(secrets: SecretStore, options: OAuthOptions = {}) {
    this.config = new OAuthConfig(secrets)
    this.secrets = secrets
    this.options = options
    this.browser = new BrowserSignIn(options)
    this.now = options.now ?? Date.now
    this.verifyIdentity = options.verifyIdentity ?? verifyOAuthIdentity
  }

  /** Signs a mailbox in; `complete` accepts the grant and its result is the answer. */
  async connect<Result>({ provider, email }: OAuthConnectInput, complete: CompleteSignIn<Result>): Promise<Result> {
    if (this.browser.running) throw new UserFacingError(BUSY_MESSAGE)
    const client = this.config.get(provider)
    if (!client) {
      throw new UserFacingError(`Configure ${providerName(provider)} sign-in in Settings → Advanced first.`)
    }
    const { openExternal } = this.options
    if (!openExternal) throw new UserFacingError('Real mail sign-in is available in the desktop app.')

    return this.browser.run(
      {
        kind: 'mailbox',
        provider,
        client,
        parameters: {
          scope: OAUTH_SCOPES[provider].join(' '),
          ...(provider === 'gmail'
            ? { prompt: 'consent select_account', access_type: 'offline' }
            : { prompt: 'select_account', response_mode: 'query' }),
          ...(email && { login_hint: email })
        },
        texts: MAILBOX_TEXT,
        failureMessage: 'Could not complete sign-in. Check your internet connection and authorization settings.',
        finish: async (response, nonce, signal) => {
          const grant = await this.acceptGrant({ provider, client, response, nonce, typedEmail: email })
          if (signal.aborted) throw new UserFacingError(OAUTH_CANCELLED)
          return complete(grant, signal)
        }
      },
      openExternal
    )
  }

  /** Asks in the browser who the user is, and for nothing else. */
  async signInWithGoogle(client: OAuthClientConfig, loginHint?: string): Promise<GoogleSignInResult> {
    if (this.browser.running === 'mailbox') throw new UserFacingError(BUSY_MESSAGE)
    this.cancelGoogleSignIn()
    const { openExternal } = this.options
    if (!openExternal) throw new UserFacingError('Signing in with Google is available in the desktop app.')

    return this.browser.run(
      {
        kind: 'google',
        provider: 'gmail',
        client,
        parameters: {
          scope: GOOGLE_IDENTITY_SCOPES.join(' '),
          prompt: 'select_account',
          ...(loginHint && { login_hint: loginHint })
        },
        texts: GOOGLE_SIGN_IN_TEXT,
        failureMessage: 'Could not sign in with Google. Check your internet connection and try again.',
        finish: async ({ id_token: idToken }, nonce, signal) => {
          const identity = idToken === undefined ? null : describeIdToken(idToken)
          if (!identity) throw new UserFacingError('Google did not say who signed in. Please try again.')
          await this.verify(
            { provider: 'gmail', client, idToken: identity.idToken, nonce },
            'The Google sign-in could not be verified. Please try again.'
          )
          if (signal.aborted) throw new UserFacingError(OAUTH_CANCELLED)
          return identity
        }
      },
      openExternal
    )
  }

  /** Stops waiting for a mailbox's sign-in; one for the AI account goes on. */
  cancel(): void {
    this.browser.cancel('mailbox')
  }

  cancelGoogleSignIn(): void {
    this.browser.cancel('google')
  }

  /** To be called whenever an account's grant was replaced or removed. */
  invalidate(accountId: string): void {
    this.versions.set(accountId, this.versionOf(accountId) + 1)
    this.refreshing.delete(accountId)
  }

  /** A token that lasts for a while yet; all who ask at once share one refresh. */
  async getAccessToken(accountId: string): Promise<string> {
    const running = this.refreshing.get(accountId)
    if (running) return running
    const tokens = this.readTokens(accountId)
    if (!tokens) {
      throw new UserFacingError('Saved mail authorization is missing. Reconnect the account in Settings → Account.')
    }
    if (needsNewGmailGrant(tokens)) {
      throw new UserFacingError(
        'Reconnect this Gmail account in Settings → Account to use the current Gmail API permissions.'
      )
    }
    if (tokens.expiresAt > this.now() + MIN_TOKEN_LIFE_MS) return tokens.accessToken

    const refresh = this.refresh(accountId, tokens).then((response) => response.access_token)
    this.refreshing.set(accountId, refresh)
    try {
      return await refresh
    } finally {
      if (this.refreshing.get(accountId) === refresh) this.refreshing.delete(accountId)
    }
  }

  readTokens(accountId: string): OAuthTokens | null {
    return parseTokens(this.secrets.get(oauthTokenKey(accountId)))
  }

  /** The client that the account's grant was issued to. */
  grantClientId(accountId: string): string | null {
    return this.readTokens(accountId)?.clientId ?? null
  }

  /** Proves who the user is by a connected Gmail mailbox, without a browser; null when it can't. */
  async googleIdToken(accountId: string, clientId: string): Promise<GoogleSignInResult | null> {
    const tokens = this.readTokens(accountId)
    if (tokens?.provider !== 'gmail' || tokens.clientId !== clientId) return null
    try {
      const { id_token: idToken } = await this.refresh(accountId, tokens)
      return idToken === undefined ? null : describeIdToken(idToken)
    } catch (error) {
      const reason = isUserFacingError(error) ? error.message : 'unexpected error'
      console.warn(`[oauth] No Google identity from a connected mailbox (${reason}); using the browser.`)
      return null
    }
  }

  private async acceptGrant({ provider, client, response, nonce, typedEmail }: ReceivedGrant): Promise<OAuthGrant> {
    const { refresh_token: refreshToken, id_token: idToken } = response
    if (refreshToken === undefined) {
      throw new UserFacingError(
        'Offline mail access was not granted. Sign in again and allow all requested mail permissions.'
      )
    }
    if (idToken === undefined) {
      throw new UserFacingError('The provider did not return a sign-in identity. Please try again.')
    }
    const claims = await this.verify(
      { provider, client, idToken, nonce },
      'The sign-in identity could not be verified. Please try again.'
    )
    const email = mailboxAddress(claims, provider === 'outlook' ? typedEmail : undefined)
    if (email === undefined) {
      throw new UserFacingError(
        'The provider did not return a mailbox address. Enter your email address and sign in again.'
      )
    }
    if (typedEmail && !sameEmail(typedEmail, email)) {
      throw new UserFacingError(
        'You signed in with a different email address. Use the requested account or clear the email field.'
      )
    }
    const tokens: OAuthTokens = {
      ...client,
      provider,
      accessToken: response.access_token,
      refreshToken,
      expiresAt: this.now() + response.expires_in * 1000,
      grantedScopes: response.scope === undefined ? [...OAUTH_SCOPES[provider]] : splitScopes(response.scope)
    }
    return {
      provider,
      email,
      displayName: nameClaim(claims) || nameFromEmail(email),
      tokens,
      ...(provider === 'outlook' && isWorkAccount(claims) && { smtp: OFFICE_365_SMTP })
    }
  }

  private async verify(
    { provider, client, idToken, nonce }: IdentityToVerify,
    failureMessage: string
  ): Promise<JWTPayload> {
    const { clientId, tenant } = client
    try {
      return await this.verifyIdentity({ provider, idToken, clientId, tenant, nonce })
    } catch {
      throw new UserFacingError(failureMessage)
    }
  }

  private async refresh(accountId: string, tokens: OAuthTokens): Promise<TokenResponse> {
    const version = this.versionOf(accountId)
    const response = await requestTokens(
      {
        provider: tokens.provider,
        client: tokens,
        parameters: { grant_type: 'refresh_token', refresh_token: tokens.refreshToken }
      },
      this.options.fetch
    )
    this.saveRefreshed(accountId, version, tokens, response)
    return response
  }

  private saveRefreshed(accountId: string, version: number, tokens: OAuthTokens, response: TokenResponse): void {
    // The grant itself is compared, too: a new one is stored a moment before anyone can say so.
    const grantStands = this.readTokens(accountId)?.refreshToken === tokens.refreshToken
    if (version !== this.versionOf(accountId) || !grantStands) {
      throw new UserFacingError('The account authorization changed. Please try again.')
    }
    try {
      this.secrets.set(oauthTokenKey(accountId), JSON.stringify(refreshedTokens(tokens, response, this.now())))
    } catch (cause) {
      throw new UserFacingError('The refreshed mail authorization could not be stored securely.', { cause })
    }
  }

  private versionOf(accountId: string): number {
    return this.versions.get(accountId) ?? 0
  }
}

interface IdentityToVerify {
  readonly provider: OAuthProvider
  readonly client: OAuthClientConfig
  readonly idToken: string
  readonly nonce: string
}

interface ReceivedGrant extends Omit<IdentityToVerify, 'idToken'> {
  readonly response: TokenResponse
  readonly typedEmail: string | undefined
}

function mailboxAddress({ email, preferred_username: name }: JWTPayload, typed?: string): string | undefined {
  for (const value of [email, name, typed]) {
    if (typeof value === 'string' && isValidEmail(value)) return value.trim()
  }
  return undefined
}

function nameClaim({ name }: JWTPayload): string {
  return typeof name === 'string' ? cutText(name.trim(), MAX_NAME_CHARS) : ''
}

function isWorkAccount({ tid }: JWTPayload): boolean {
  return typeof tid === 'string' && tid.toLowerCase() !== MICROSOFT_CONSUMER_TENANT
}
