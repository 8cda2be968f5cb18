/*
 * Turns a provider's token answer into the grant for one mailbox account. The answer must hold
 * both a refresh token and an identity token; the injected verify then checks the latter, and the
 * address, the name and the choice of SMTP server are drawn from the claims it returns. Every
 * check runs before the grant is built, so a refusal leaves nothing half made.
 */
import type { JWTPayload } from 'jose'
import { isValidEmail, nameFromEmail, sameEmail } from '../../../shared/email-address.ts'
import type { OAuthProvider } from '../../../shared/providers.ts'
import { cutText } from '../../../shared/text.ts'
import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'
import type { OAuthGrant } from '../credentials.ts'
import type { VerifyIdentity } from './id-token.ts'
import type { OAuthClientConfig } from './oauth-client.ts'
import { MICROSOFT_CONSUMER_TENANT, OAUTH_SCOPES, OFFICE_365_SMTP } from './oauth-providers.ts'
import type { OAuthTokens } from './oauth-tokens.ts'
import { splitScopes, type TokenResponse } from './token-request.ts'

const MAX_NAME_CHARS = 200

export interface ReceivedGrant {
  readonly provider: OAuthProvider
  readonly client: OAuthClientConfig
  readonly response: TokenResponse
  readonly nonce: string
  readonly typedEmail: string | undefined
  /** The address is an account's that is signed in anew: there is no field to change it in. */
  readonly reconnecting: boolean
  /**
   * In milliseconds, as expires_in is converted to them before the two are added.
   */
  readonly now: number
}

/** The grant for a mailbox, if the answer proves whose it is and gives all that mail needs. */
export async function acceptGrant(
  { provider, client, response, nonce, typedEmail, reconnecting, now }: ReceivedGrant,
  verify: VerifyIdentity
): Promise<OAuthGrant> {
  const { refresh_token: refreshToken, id_token: idToken } = response
  if (refreshToken === undefined) {
    throw new UserFacingError(
      'Offline mail access was not granted. Sign in again and allow all requested mail permissions.'
    )
  }
  if (idToken === undefined) {
    throw new UserFacingError('The provider did not return a sign-in identity. Please try again.')
  }
  const { clientId, tenant } = client
  // An error already worded for the user, such as the one about the computer's clock, passes
  // through; any other is replaced by a general sentence.
  const claims = await verify({ provider, idToken, clientId, tenant, nonce }).catch((error: unknown) => {
    if (isUserFacingError(error)) throw error
    throw new UserFacingError('The sign-in identity could not be verified. Please try again.')
  })
  // For Gmail the claims alone must name the address; the typed one is a fallback for Outlook
  // only.
  const email = mailboxAddress(claims, provider === 'outlook' ? typedEmail : undefined)
  if (email === undefined) {
    throw new UserFacingError(
      'The provider did not return a mailbox address. Enter your email address and sign in again.'
    )
  }
  // An empty or absent typed address skips this comparison.
  if (typedEmail && !sameEmail(typedEmail, email)) {
    throw new UserFacingError(
      reconnecting
        ? `Sign in as ${typedEmail} to reconnect this account.`
        : 'You signed in with a different email address. Use the requested account or clear the email field.'
    )
  }
  // The client's fields are kept with the tokens because a later refresh passes this same object
  // as its client. With now at 1,000,000 and expires_in at 3600, expiresAt becomes 4,600,000. An
  // answer without a scope counts as granting all that OAUTH_SCOPES lists for the provider.
  const tokens: OAuthTokens = {
    ...client,
    provider,
    accessToken: response.access_token,
    refreshToken,
    expiresAt: now + response.expires_in * 1000,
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

/**
 * The first valid address wins, in the order email, preferred_username, typed; a
 * preferred_username that is no address is passed over.
 */
function mailboxAddress({ email, preferred_username: name }: JWTPayload, typed?: string): string | undefined {
  for (const value of [email, name, typed]) {
    if (typeof value === 'string' && isValidEmail(value)) return value.trim()
  }
  return undefined
}

/**
 * An empty result makes the caller derive the name from the address.
 */
function nameClaim({ name }: JWTPayload): string {
  return typeof name === 'string' ? cutText(name.trim(), MAX_NAME_CHARS) : ''
}

/**
 * Without a tid claim the account doesn't count as a work account, and the preset's outgoing
 * server stays.
 */
function isWorkAccount({ tid }: JWTPayload): boolean {
  return typeof tid === 'string' && tid.toLowerCase() !== MICROSOFT_CONSUMER_TENANT
}
