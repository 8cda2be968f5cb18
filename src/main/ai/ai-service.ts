import type { AiAccount } from '../../bridge/ai-account.ts'
import type { OwnKeyConfig, OwnKeyInput } from '../../shared/own-key.ts'
import type { SecretStore } from '../storage/secret-store.ts'
import { type AccountClient, createAccountClient } from './account/account-client.ts'
import { type AiSession, type ServiceSession, sessionStore } from './account/session-store.ts'
import { AiUserError, endsSession, isServiceError, logAiError } from './errors.ts'
import { ChatClient } from './model/chat-client.ts'
import { checkProvider, createProviderClient } from './model/provider-client.ts'
import { describeOwnKey, ownKeyStore, resolveOwnKey } from './own-key.ts'
import { Route } from './route.ts'
import type { SecretRecord } from './secret-record.ts'
import { StreamedRuns } from './streamed-runs.ts'

const SIGNED_OUT: AiAccount = { signedIn: false }
const SESSION_ENDED = 'the service has ended the session'

export interface AiServiceOptions {
  readonly secrets: SecretStore
  /** Null when this build has no service. */
  readonly serviceUrl: string | null
  readonly language: () => string
  /** Tells every window of a change that none of them has asked for. */
  readonly announce: (account: AiAccount) => void
}

/** A task with its request, waiting for a model. */
type Work<Answer> = (client: ChatClient) => Promise<Answer>

/** Why what the program does by itself doesn't go out now. The time is given where only requests are too many. */
type Hindrance = 'no-route' | 'paused' | { readonly waitUntil: number }

/**
 * Knows who answers, the user's own key or else the service's session, and when AI rests. Either may change
 * during any wait, so what an answer means for them is decided only when it has come.
 */
export class AiService {
  readonly accounts: AccountClient
  readonly serviceUrl: string | null
  readonly drafts = new StreamedRuns('draft')
  readonly assistantRuns = new StreamedRuns('assistant')
  private readonly secrets: SecretStore
  private readonly announce: (account: AiAccount) => void
  private readonly session: SecretRecord<AiSession>
  private readonly ownKey: SecretRecord<OwnKeyConfig>
  private readonly sessionListeners: (() => void)[] = []
  private lastRoute: Route | null = null

  constructor({ secrets, serviceUrl, language, announce }: AiServiceOptions) {
    this.accounts = createAccountClient({ baseUrl: serviceUrl, language })
    this.serviceUrl = serviceUrl
    this.secrets = secrets
    this.announce = announce
    this.session = sessionStore(secrets)
    this.ownKey = ownKeyStore(secrets)
  }

  /** Runs what the user has asked for, streamed or not. It goes out during a pause, too, and its success ends that. */
  async askedByUser<Answer>(signInMessage: string, work: Work<Answer>): Promise<Answer> {
    const route = this.route()
    if (!route) throw new AiUserError(signInMessage)
    return this.run(route, work, true)
  }

  /** Runs what the program also does by itself. `instead` answers or throws when it can't go out. */
  async inBackground<Answer>(
    { userRequested = false }: { readonly userRequested?: boolean },
    work: Work<Answer>,
    instead: (reason: Hindrance) => Answer
  ): Promise<Answer> {
    const route = this.route()
    if (!route) return instead('no-route')
    if (userRequested) return this.run(route, work, true)
    if (route.paused) return instead('paused')
    if (route.waitUntil !== null) return instead({ waitUntil: route.waitUntil })
    try {
      return await this.run(route, work, false)
    } catch (error) {
      if (isServiceError(error, 'rate') && route.waitUntil !== null) return instead({ waitUntil: route.waitUntil })
      throw error
    }
  }

  cancelAllRuns(): void {
    this.drafts.cancelAll()
    this.assistantRuns.cancelAll()
  }

  async getAccount(): Promise<AiAccount> {
    return this.withOwnKey(await this.serviceAccount())
  }

  /** A key that fails its test is not saved. The client that passed stays, with all it has learned. */
  async setOwnKey(input: OwnKeyInput): Promise<AiAccount> {
    const key = resolveOwnKey(input, this.ownKey.get())
    const client = createProviderClient(key)
    await checkProvider(client)
    this.lastRoute = new Route(this.ownKey.set(key), client)
    return this.getAccount()
  }

  removeOwnKey(): Promise<AiAccount> {
    const key = this.ownKey.get()
    if (key) this.ownKey.clear()
    if (this.lastRoute?.owner === key) this.lastRoute = null
    return this.getAccount()
  }

  active(): { readonly url: string; readonly session: AiSession } | null {
    const session = this.session.get()
    return this.serviceUrl !== null && session ? { url: this.serviceUrl, session } : null
  }

  currentSession(): ServiceSession | null {
    const active = this.active()
    return active && { url: active.url, token: active.session.token, email: active.session.email }
  }

  /** Is called after each sign-in and each end of a session. */
  onSessionChange(listener: () => void): void {
    this.sessionListeners.push(listener)
  }

  /** Comes first in every sign-in: no session is asked for that couldn't be kept. */
  assertSessionStorage(): void {
    if (this.serviceUrl !== null) this.secrets.assertEncryptionAvailable()
  }

  /** The end of every sign-in. */
  open(session: AiSession): Promise<AiAccount> {
    this.session.set(session)
    this.tellSessionChange()
    return this.getAccount()
  }

  /** Keeps what is shown while offline up to date, if the token is still the saved one. */
  remember(token: string, details: Partial<Omit<AiSession, 'token'>>): void {
    const saved = this.session.get()
    if (saved?.token !== token) return
    const fresh = { ...saved, ...details }
    if (JSON.stringify(fresh) !== JSON.stringify(saved)) this.session.set(fresh)
  }

  forget(): void {
    const saved = this.session.get()
    this.session.clear()
    if (!saved) return
    if (this.lastRoute?.owner === saved.token) this.lastRoute = null
    this.tellSessionChange()
  }

  /** The service has refused this token. Means nothing once another has taken its place. */
  endSession(token: string, refusal: unknown): void {
    if (this.session.get()?.token !== token) return
    logAiError(SESSION_ENDED, refusal)
    this.forget()
    this.announce(this.withOwnKey(SIGNED_OUT))
  }

  /** Runs a call under the session, which ends if the service refuses it. */
  async onService<Answer>(token: string, call: () => Promise<Answer>): Promise<Answer> {
    try {
      return await call()
    } catch (error) {
      if (endsSession(error)) this.endSession(token, error)
      throw error
    }
  }

  private route(): Route | null {
    const key = this.ownKey.get()
    if (key) return this.routeOf(key, () => createProviderClient(key))
    const session = this.currentSession()
    return session && this.routeOf(session.token, () => new ChatClient({ baseUrl: session.url, token: session.token }))
  }

  private routeOf(owner: Route['owner'], connect: () => ChatClient): Route {
    if (this.lastRoute?.owner !== owner) this.lastRoute = new Route(owner, connect())
    return this.lastRoute
  }

  private async run<Answer>(route: Route, work: Work<Answer>, endsPause: boolean): Promise<Answer> {
    try {
      const answer = await work(route.client)
      route.noteAnswer()
      if (endsPause) route.resume()
      return answer
    } catch (error) {
      if (this.route()?.owner === route.owner) this.noteFailure(error, route)
      throw error
    }
  }

  private noteFailure(error: unknown, route: Route): void {
    if (isServiceError(error, 'rate')) {
      route.slowDown(error.retryAfterMs)
    } else if (typeof route.owner !== 'string') {
      if (isServiceError(error, 'auth', 'quota')) route.pause()
    } else if (endsSession(error)) {
      this.endSession(route.owner, error)
    } else if (isServiceError(error, 'quota')) {
      route.pause()
      // The refusal doesn't wait for this.
      this.getAccount()
        .then(this.announce)
        .catch((failure) => logAiError('account refresh failed', failure))
    }
  }

  private async serviceAccount(): Promise<AiAccount> {
    const active = this.active()
    if (!active) return SIGNED_OUT
    const { token, ...saved } = active.session
    const replaced = () => this.session.get()?.token !== token
    try {
      const { quota, ...fresh } = await this.accounts.me(token)
      if (replaced()) return this.serviceAccount()
      this.remember(token, fresh)
      return { signedIn: true, ...fresh, quota }
    } catch (error) {
      if (replaced()) return this.serviceAccount()
      const ended = endsSession(error)
      logAiError(ended ? SESSION_ENDED : 'account refresh failed', error)
      if (ended) {
        this.forget()
        return SIGNED_OUT
      }
      return { signedIn: true, ...saved, quota: null }
    }
  }

  private withOwnKey(account: AiAccount): AiAccount {
    const key = this.ownKey.get()
    return key ? { ...account, ownKey: describeOwnKey(key) } : account
  }

  private tellSessionChange(): void {
    for (const listener of this.sessionListeners) listener()
  }
}
