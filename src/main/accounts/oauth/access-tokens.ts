import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'
import type { SecretStore } from '../../storage/secret-store.ts'
import { oauthTokenKey } from '../account-record.ts'
import { RECONNECT_GMAIL_MESSAGE } from '../account-service.ts'
import { Refusals } from '../refusals.ts'
import { needsNewGmailGrant, type OAuthTokens, parseTokens, refreshedTokens } from './oauth-tokens.ts'
import { GRANT_REFUSED_MESSAGE, requestTokens, type TokenResponse } from './token-request.ts'

/** A token that ends within this time is refreshed first: it has to last for the work ahead. */
const MIN_TOKEN_LIFE_MS = 60_000

export interface AccessTokensOptions {
  readonly fetch?: typeof fetch
  readonly now: () => number
}

/** Keeps the access tokens of the connected accounts fresh. */
export class AccessTokens {
  private readonly secrets: SecretStore
  private readonly options: AccessTokensOptions
  private readonly refreshing = new Map<string, Promise<string>>()
  /** Raised whenever an account's grant is replaced or removed: refreshes begun before must not be saved. */
  private readonly versions = new Map<string, number>()
  /** What is newer than the stored record, for as long as that record stands. */
  private readonly unsaved = new Map<string, { readonly stored: string | null; readonly tokens: OAuthTokens }>()
  private readonly refusals = new Refusals(() => this.options.now())

  constructor(secrets: SecretStore, options: AccessTokensOptions) {
    this.secrets = secrets
    this.options = options
  }

  read(accountId: string): OAuthTokens | null {
    const stored = this.secrets.get(oauthTokenKey(accountId))
    const unsaved = this.unsaved.get(accountId)
    return unsaved?.stored === stored ? unsaved.tokens : parseTokens(stored)
  }

  /** A token that lasts for a while yet; all who ask at once share one refresh. One that a server has `refused` has ended. */
  async get(accountId: string, refused?: string): Promise<string> {
    const running = this.refreshing.get(accountId)
    if (running) return running
    const tokens = this.read(accountId)
    if (!tokens) {
      this.secrets.assertEncryptionAvailable()
      throw new UserFacingError('Saved mail authorization is missing. Reconnect the account in Settings → Account.')
    }
    if (needsNewGmailGrant(tokens)) throw new UserFacingError(RECONNECT_GMAIL_MESSAGE)
    if (tokens.accessToken === refused) this.keepUnsaved(accountId, { ...tokens, expiresAt: 0 })
    else if (tokens.expiresAt > this.options.now() + MIN_TOKEN_LIFE_MS) return tokens.accessToken

    const refresh = this.refresh(accountId, tokens).then((response) => response.access_token)
    this.refreshing.set(accountId, refresh)
    try {
      return await refresh
    } finally {
      if (this.refreshing.get(accountId) === refresh) this.refreshing.delete(accountId)
    }
  }

  invalidate(accountId: string): void {
    this.versions.set(accountId, this.versionOf(accountId) + 1)
    this.refreshing.delete(accountId)
    this.unsaved.delete(accountId)
    this.refusals.forget(accountId)
  }

  async refresh(accountId: string, tokens: OAuthTokens): Promise<TokenResponse> {
    if (this.refusals.has(accountId, tokens.refreshToken)) throw new UserFacingError(GRANT_REFUSED_MESSAGE)
    const version = this.versionOf(accountId)
    const response = await requestTokens(
      {
        provider: tokens.provider,
        client: tokens,
        parameters: { grant_type: 'refresh_token', refresh_token: tokens.refreshToken }
      },
      this.options.fetch
    ).catch((error: unknown) => {
      const refused = isUserFacingError(error) && error.message === GRANT_REFUSED_MESSAGE
      if (refused) this.refusals.note(accountId, tokens.refreshToken)
      throw error
    })
    this.saveRefreshed(accountId, version, tokens, response)
    return response
  }

  private saveRefreshed(accountId: string, version: number, tokens: OAuthTokens, response: TokenResponse): void {
    // The grant itself is compared, too: a new one is stored a moment before anyone can say so.
    const grantStands = this.read(accountId)?.refreshToken === tokens.refreshToken
    if (version !== this.versionOf(accountId) || !grantStands) {
      throw new UserFacingError('The account authorization changed. Please try again.')
    }
    const refreshed = refreshedTokens(tokens, response, this.options.now())
    try {
      this.secrets.set(oauthTokenKey(accountId), JSON.stringify(refreshed))
      this.unsaved.delete(accountId)
    } catch (error) {
      // A full disk must not stop the mail.
      console.warn('[oauth] The refreshed mail authorization could not be stored securely.', error)
      this.keepUnsaved(accountId, refreshed)
    }
  }

  private keepUnsaved(accountId: string, tokens: OAuthTokens): void {
    this.unsaved.set(accountId, { stored: this.secrets.get(oauthTokenKey(accountId)), tokens })
  }

  private versionOf(accountId: string): number {
    return this.versions.get(accountId) ?? 0
  }
}
