import type { AiAccount, SignInResult } from '../../../bridge/ai-account.ts'
import type { GoogleSignInResult } from '../../accounts/oauth/id-token.ts'
import type { AiService } from '../ai-service.ts'
import { AiUserError, isServiceError } from '../errors.ts'
import { openUnlessCancelled, throwIfCancelled } from './cancellation.ts'
import type { GoogleIdentity, IdentityWish } from './google-identity.ts'
import { NOT_CONFIGURED_MESSAGE } from './service-request.ts'
import { CHANGE_PASSWORD_SIGN_IN_MESSAGE, requireSession } from './sign-in.ts'

const GOOGLE_AGAIN_MESSAGE = 'The Google sign-in has expired. Choose Continue with Google again.'

/** A token must outlive its way to the service. */
const GOOGLE_TOKEN_MARGIN_MS = 60_000

/** "Continue with Google", and what else Google vouches for. */
export class GoogleSignIn {
  readonly identity: GoogleIdentity
  private readonly ai: AiService
  /** Found an account that has never used Google, and waits for its password. */
  private pending: GoogleSignInResult | null = null
  /** Shared by all that has begun since the last cancel. */
  private running = new AbortController()

  constructor(ai: AiService, identity: GoogleIdentity) {
    this.ai = ai
    this.identity = identity
    ai.onSessionChange(() => this.cancel())
  }

  options(): { readonly available: boolean; readonly mailbox: string | null } {
    const available = this.ai.serviceUrl !== null && this.identity.available
    return { available, mailbox: (available && this.identity.mailboxes()[0]?.email) || null }
  }

  /** The first sign-in of an address makes its account. */
  async signIn(wish: IdentityWish): Promise<SignInResult> {
    const { ai } = this
    const { signal } = this.running
    ai.assertSessionStorage()
    if (ai.serviceUrl === null) throw new AiUserError(NOT_CONFIGURED_MESSAGE)
    this.pending = null
    const identity = await this.identity.idToken(wish, signal)
    try {
      const session = await ai.accounts.google(identity.idToken)
      return { status: 'signed-in', account: await openUnlessCancelled(ai, session, signal) }
    } catch (error) {
      throwIfCancelled(signal)
      if (!isServiceError(error, 'google-link')) throw error
      this.pending = identity
      return { status: 'link-required', email: identity.email }
    }
  }

  /** A wrong password leaves the identity waiting for another try. */
  async link(password: string): Promise<AiAccount> {
    const { ai, pending } = this
    ai.assertSessionStorage()
    if (!pending || pending.expiresAt - GOOGLE_TOKEN_MARGIN_MS <= Date.now()) {
      this.pending = null
      throw new AiUserError(GOOGLE_AGAIN_MESSAGE)
    }
    const { signal } = this.running
    return openUnlessCancelled(ai, await ai.accounts.google(pending.idToken, password), signal)
  }

  /** Google's word takes the place of the current password. */
  async setPassword(newPassword: string): Promise<void> {
    const { ai } = this
    const { token, email } = requireSession(ai, CHANGE_PASSWORD_SIGN_IN_MESSAGE)
    const { idToken } = await this.identity.idToken({ email }, this.running.signal)
    await ai.onService(token, () => ai.accounts.changePasswordWithGoogle(token, idToken, newPassword))
    ai.remember(token, { hasPassword: true })
  }

  cancel(): void {
    this.running.abort()
    this.running = new AbortController()
    this.pending = null
    this.identity.cancel()
  }
}
