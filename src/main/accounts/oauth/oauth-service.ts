/*
 * Joins the choice of a client, the sign-in in the browser and the upkeep of access tokens into
 * one service for the accounts code. A sign-in takes its client and parameters to the shared
 * BrowserSignIn, whose `finish` callback gets the token response and checks it before a result
 * goes out. That one instance is why sign-ins exclude or replace each other. A mailbox's grant is
 * handed to the caller's `complete` to be kept, while AccessTokens reads and renews what is
 * stored; whoever replaces or removes a stored grant must therefore call invalidate().
 */
import type { OAuthConnectInput } from '../../../bridge/accounts.ts'
import { SIGN_IN_CANCELLED } from '../../../shared/sign-in-cancelled.ts'
import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'
import type { SecretStore } from '../../storage/secret-store.ts'
import type { OAuthGrant } from '../credentials.ts'
import { acceptGrant } from './accept-grant.ts'
import { AccessTokens } from './access-tokens.ts'
import { BrowserSignIn, type BrowserSignInOptions, type OpenExternal } from './browser-sign-in.ts'
import { describeIdToken, type GoogleSignInResult, type VerifyIdentity, verifyOAuthIdentity } from './id-token.ts'
import type { CallbackTexts } from './oauth-callback.ts'
import type { OAuthClientConfig } from './oauth-client.ts'
import { OAuthConfig } from './oauth-config.ts'
import { GOOGLE_IDENTITY_SCOPES, OAUTH_SCOPES, providerName } from './oauth-providers.ts'
import type { OAuthTokens } from './oauth-tokens.ts'

/**
 * The `received` text is shown before the mailbox has been checked, so it must not promise that
 * the account was added. The `declined` text reaches the caller of connect() as the error message.
 */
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

export interface OAuthOptions extends BrowserSignInOptions {
  /** Opens an address in the system's browser. */
  readonly openExternal?: OpenExternal
  /**
   * The same clock dates new grants and judges when tokens end; two different ones would make
   * tokens seem to end too early or too late.
   */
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
  /**
   * Open to callers, who change registrations through it; connect() reads it anew for each
   * sign-in.
   */
  readonly config: OAuthConfig
  private readonly options: OAuthOptions
  private readonly browser: BrowserSignIn
  private readonly now: () => number
  private readonly verifyIdentity: VerifyIdentity
  private readonly tokens: AccessTokens

  constructor(secrets: SecretStore, options: OAuthOptions = {}) {
    this.config = new OAuthConfig(secrets)
    this.options = options
    this.browser = new BrowserSignIn(options)
    this.now = options.now ?? Date.now
    this.verifyIdentity = options.verifyIdentity ?? verifyOAuthIdentity
    this.tokens = new AccessTokens(secrets, { now: this.now, ...(options.fetch && { fetch: options.fetch }) })
  }

  /** Signs a mailbox in; `complete` accepts the grant and its result is the answer. */
  async connect<Result>(
    { provider, email, accountId }: OAuthConnectInput,
    complete: CompleteSignIn<Result>
  ): Promise<Result> {
    // No await stands between this check and browser.run(). One put there would let a second call
    // pass the check before the first has taken the browser.
    if (this.browser.running) throw new UserFacingError(BUSY_MESSAGE)
    const client = this.config.get(provider)
    if (!client) {
      throw new UserFacingError(`Configure ${providerName(provider)} sign-in in Settings → Advanced first.`)
    }
    const { openExternal } = this.options
    if (!openExternal) throw new UserFacingError('Real mail sign-in is available in the desktop app.')

    // Google gives a refresh token for `access_type: 'offline'`, and reliably on a repeated
    // sign-in only if consent is asked again; Microsoft gives one for the `offline_access` scope.
    // Without a refresh token the grant is refused. The login hint merely suggests an address, and
    // the user may pick another, so `finish` passes the typed one on to be compared.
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
        // `client` is the object read at the start, so a registration changed while the browser is
        // open isn't mixed into this sign-in.
        finish: async (response, nonce, signal) => {
          const received = {
            provider,
            client,
            response,
            nonce,
            typedEmail: email,
            reconnecting: accountId !== undefined,
            now: this.now()
          }
          const grant = await acceptGrant(received, this.verifyIdentity)
          // acceptGrant() isn't given the signal, so a cancel during its checks shows only here.
          // Without this line `complete` would still start for a sign-in the user has given up.
          if (signal.aborted) throw new UserFacingError(SIGN_IN_CANCELLED)
          return complete(grant, signal)
        }
      },
      openExternal
    )
  }

  /** Asks in the browser who the user is, and for nothing else. */
  async signInWithGoogle(client: OAuthClientConfig, loginHint?: string): Promise<GoogleSignInResult> {
    // A mailbox's sign-in is left alone and the new one refused, but an earlier Google sign-in
    // gives way, for instance when the user closed its page and tries again.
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
        // Takes only the ID token from the response, since the result needs nothing else.
        finish: async ({ id_token: idToken }, nonce, signal) => {
          const identity = await this.identify(client, idToken, nonce)
          // As in connect(), a cancel while the identity was being checked must not end in
          // success.
          if (signal.aborted) throw new UserFacingError(SIGN_IN_CANCELLED)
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
    this.tokens.invalidate(accountId)
  }

  /**
   * `refused` is a token that a server turned down. If it is still the current one, it is replaced
   * even when its time isn't up; if it was replaced already, the newer token is returned without
   * another request.
   */
  getAccessToken(accountId: string, refused?: string): Promise<string> {
    return this.tokens.get(accountId, refused)
  }

  readTokens(accountId: string): OAuthTokens | null {
    return this.tokens.read(accountId)
  }

  /** The client that the account's grant was issued to. */
  grantClientId(accountId: string): string | null {
    return this.readTokens(accountId)?.clientId ?? null
  }

  /** Proves who the user is by a connected Gmail mailbox, without a browser; null when it can't. */
  async googleIdToken(accountId: string, clientId: string): Promise<GoogleSignInResult | null> {
    const tokens = this.readTokens(accountId)
    // An ID token is issued for one client, so a mailbox connected with another can't serve. An
    // account without a stored grant ends here too, as its provider is undefined.
    if (tokens?.provider !== 'gmail' || tokens.clientId !== clientId) return null
    try {
      // Refreshes even when the access token is still good, because the ID token comes with the
      // answer to a token request.
      const { id_token: idToken } = await this.tokens.refresh(accountId, tokens)
      return idToken === undefined ? null : describeIdToken(idToken)
    } catch (error) {
      // Only messages written for users go into the log. Any other error is replaced by fixed
      // words, as its text could hold details of the request.
      const reason = isUserFacingError(error) ? error.message : 'unexpected error'
      console.warn(`[oauth] No Google identity from a connected mailbox (${reason}); using the browser.`)
      return null
    }
  }

  /**
   * Reads the ID token first and then has it verified against the client and the nonce of this
   * very sign-in, so a token from another sign-in is refused. The identity is returned only after
   * that check.
   */
  private async identify(
    client: OAuthClientConfig,
    idToken: string | undefined,
    nonce: string
  ): Promise<GoogleSignInResult> {
    const identity = idToken === undefined ? null : describeIdToken(idToken)
    if (!identity) throw new UserFacingError('Google did not say who signed in. Please try again.')
    const { clientId, tenant } = client
    try {
      await this.verifyIdentity({ provider: 'gmail', idToken: identity.idToken, clientId, tenant, nonce })
    } catch (error) {
      // Messages meant for the user, such as the one about the computer's clock, pass unchanged;
      // anything else becomes the general message below.
      if (isUserFacingError(error)) throw error
      throw new UserFacingError('The Google sign-in could not be verified. Please try again.')
    }
    return identity
  }
}
