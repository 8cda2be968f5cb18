import { createRemoteJWKSet, decodeJwt, errors, type JWTPayload, jwtVerify } from 'jose'
import { emailKey } from '../../../shared/email-address.ts'
import type { OAuthProvider } from '../../../shared/providers.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { GOOGLE_ISSUERS, KEY_SETS, MICROSOFT_CONSUMER_TENANT, microsoftIssuer } from './oauth-providers.ts'

const KEY_SET_TIMEOUT_MS = 15_000
const CLOCK_TOLERANCE_SECONDS = 300
const GUID = /^[\da-f]{8}-(?:[\da-f]{4}-){3}[\da-f]{12}$/

export interface IdentityCheck {
  readonly provider: OAuthProvider
  readonly idToken: string
  readonly clientId: string
  readonly tenant: string
  readonly nonce: string
}

/** Rejects when the token doesn't prove who signed in. Unless it blames the clock, its callers say so in their words. */
export type VerifyIdentity = (check: IdentityCheck) => Promise<JWTPayload>

/** Who signed in with Google. Only this leaves the sign-in, never an access token. */
export interface GoogleSignInResult {
  readonly idToken: string
  readonly email: string
  readonly expiresAt: number
}

const keySet = (provider: OAuthProvider) =>
  createRemoteJWKSet(new URL(KEY_SETS[provider]), { timeoutDuration: KEY_SET_TIMEOUT_MS })

/** Fetched when a token is first checked, and kept. */
const keySets = { gmail: keySet('gmail'), outlook: keySet('outlook') }

export const verifyOAuthIdentity: VerifyIdentity = async ({ provider, idToken, clientId, tenant, nonce }) => {
  const { payload } = await jwtVerify(idToken, keySets[provider], {
    algorithms: ['RS256'],
    issuer: provider === 'gmail' ? [...GOOGLE_ISSUERS] : microsoftIssuer(acceptedTenantId(idToken, tenant)),
    audience: clientId,
    requiredClaims: ['exp', 'iat', 'sub', 'nonce'],
    clockTolerance: CLOCK_TOLERANCE_SECONDS
  }).catch(blameClock)
  if (payload.nonce !== nonce) throw new Error('The token answers another sign-in.')
  if (provider === 'gmail' && payload.email_verified !== true) throw new Error('The address is not verified.')
  return payload
}

/** Who a token is about, by its own word: whoever takes it from elsewhere than the provider has to verify it. */
export function describeIdToken(idToken: string): GoogleSignInResult | null {
  const { email, exp } = claimsOf(idToken)
  if (typeof email !== 'string' || typeof exp !== 'number') return null
  return { idToken, email: emailKey(email), expiresAt: exp * 1000 }
}

/** The provider has signed the token this very moment: if its times don't fit, ours are wrong. */
function blameClock(error: unknown): never {
  const isEarly = error instanceof errors.JWTClaimValidationFailed && error.claim === 'nbf'
  throw isEarly || error instanceof errors.JWTExpired
    ? new UserFacingError("Check this computer's date and time.")
    : error
}

function claimsOf(idToken: string): JWTPayload {
  try {
    return decodeJwt(idToken)
  } catch {
    return {}
  }
}

/** The tenant that issued the token, which names its issuer, where the registration lets that tenant in. */
function acceptedTenantId(idToken: string, configured: string): string {
  const { tid } = decodeJwt(idToken)
  const tenantId = typeof tid === 'string' ? tid.toLowerCase() : ''
  if (!GUID.test(tenantId) || !acceptsTenant(configured.toLowerCase(), tenantId)) {
    throw new Error('The account belongs to a tenant that may not sign in.')
  }
  return tenantId
}

function acceptsTenant(configured: string, tenantId: string): boolean {
  if (configured === 'consumers') return tenantId === MICROSOFT_CONSUMER_TENANT
  if (configured === 'organizations') return tenantId !== MICROSOFT_CONSUMER_TENANT
  return /^[\da-f-]{36}$/.test(configured) ? tenantId === configured : true
}
