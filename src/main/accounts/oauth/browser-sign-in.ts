import { createHash, randomBytes } from 'node:crypto'
import type { OAuthProvider } from '../../../shared/providers.ts'
import { SIGN_IN_CANCELLED } from '../../../shared/sign-in-cancelled.ts'
import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'
import { type CallbackTexts, type StartCallback, startOAuthCallback } from './oauth-callback.ts'
import type { OAuthClientConfig } from './oauth-client.ts'
import { oauthEndpoints } from './oauth-providers.ts'
import { requestTokens, type TokenResponse } from './token-request.ts'

/** What the user signs in for: a mailbox, or only to say who they are. */
export type SignInKind = 'mailbox' | 'google'

export interface SignInFlow<Result> {
  readonly kind: SignInKind
  readonly provider: OAuthProvider
  readonly client: OAuthClientConfig
  /** What the authorization address says beyond what every flow does. */
  readonly parameters: Readonly<Record<string, string>>
  readonly texts: CallbackTexts
  /** Shown for every failure that has no sentence of its own. */
  readonly failureMessage: string
  readonly finish: (response: TokenResponse, nonce: string, signal: AbortSignal) => Promise<Result>
}

export interface BrowserSignInOptions {
  readonly fetch?: typeof fetch
  readonly startCallback?: StartCallback
  readonly timeoutMs?: number
}

export type OpenExternal = (url: string) => Promise<void>

const DEFAULT_SIGN_IN_TIMEOUT_MS = 600_000

/** Sends the user to the provider in the browser and waits for what they bring back; one at a time. */
export class BrowserSignIn {
  private readonly options: BrowserSignInOptions
  private active: { readonly kind: SignInKind; readonly controller: AbortController } | null = null

  constructor(options: BrowserSignInOptions) {
    this.options = options
  }

  get running(): SignInKind | null {
    return this.active?.kind ?? null
  }

  cancel(kind: SignInKind): void {
    if (this.active?.kind === kind) this.active.controller.abort()
  }

  async run<Result>(flow: SignInFlow<Result>, openExternal: OpenExternal): Promise<Result> {
    const controller = new AbortController()
    const { signal } = controller
    const active = { kind: flow.kind, controller }
    this.active = active
    let timedOut = false
    const timer = setTimeout(() => {
      timedOut = true
      controller.abort()
    }, this.options.timeoutMs ?? DEFAULT_SIGN_IN_TIMEOUT_MS).unref()

    let close = () => {}
    try {
      const [state, nonce, verifier] = [randomText(), randomText(), randomText()]
      const startCallback = this.options.startCallback ?? startOAuthCallback
      const callback = await startCallback({ provider: flow.provider, state, signal, texts: flow.texts })
      close = callback.close
      const { redirectUri } = callback
      const address = authorizationAddress(flow, { redirectUri, state, nonce, verifier })
      // Some systems answer only when the browser is closed again, and a cancel must not wait for that.
      await Promise.race([openExternal(address), callback.code])
      const code = await callback.code
      const response = await requestTokens(
        {
          provider: flow.provider,
          client: flow.client,
          parameters: { grant_type: 'authorization_code', code, redirect_uri: redirectUri, code_verifier: verifier },
          signal,
          identityOnly: flow.kind === 'google'
        },
        this.options.fetch
      )
      return await flow.finish(response, nonce, signal)
    } catch (error) {
      if (timedOut) throw new UserFacingError('Sign-in timed out. Please try again.')
      if (signal.aborted) throw new UserFacingError(SIGN_IN_CANCELLED)
      // Without its cause, which may name the address that was opened.
      throw isUserFacingError(error) ? error : new UserFacingError(flow.failureMessage)
    } finally {
      clearTimeout(timer)
      close()
      if (this.active === active) this.active = null
    }
  }
}

function randomText(): string {
  return randomBytes(32).toString('base64url')
}

function authorizationAddress(
  { provider, client, parameters }: Pick<SignInFlow<unknown>, 'provider' | 'client' | 'parameters'>,
  flow: { readonly redirectUri: string; readonly state: string; readonly nonce: string; readonly verifier: string }
): string {
  const query = new URLSearchParams({
    client_id: client.clientId,
    response_type: 'code',
    redirect_uri: flow.redirectUri,
    state: flow.state,
    nonce: flow.nonce,
    code_challenge: createHash('sha256').update(flow.verifier).digest('base64url'),
    code_challenge_method: 'S256',
    ...parameters
  })
  return `${oauthEndpoints(provider, client.tenant).authorization}?${query}`
}
