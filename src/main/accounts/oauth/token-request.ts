/*
 * Sends one form to a provider's token endpoint and hands back either a checked answer or an error
 * worded for the user. The HTTP status, the shape of the body and, for mail grants, the scopes are
 * checked in that order, and the first check that fails ends the request. Nothing is kept between
 * calls; storing the tokens is up to the caller.
 */
import { z } from 'zod'
import type { OAuthProvider } from '../../../shared/providers.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import type { OAuthClientConfig } from './oauth-client.ts'
import { LEGACY_GMAIL_SCOPE, MAIL_SCOPES, OAUTH_SCOPES, oauthEndpoints } from './oauth-providers.ts'

export const GRANT_REFUSED_MESSAGE =
  'Mail authorization expired or was revoked. Reconnect the account in Settings → Account.'

const REQUEST_TIMEOUT_MS = 30_000
/**
 * 365 days. The bound also keeps the end time that `refreshedTokens` works out from `expires_in` a
 * sensible number.
 */
const MAX_EXPIRES_IN_SECONDS = 31_536_000

/**
 * An answer may lack `refresh_token`, as many refreshes do; `refreshedTokens` then keeps the old
 * one. The token type is matched in any case, so "Bearer" and "bearer" both pass.
 */
const tokenResponseSchema = z.object({
  access_token: z.string().min(1),
  token_type: z.string().regex(/^bearer$/i),
  expires_in: z.number().positive().max(MAX_EXPIRES_IN_SECONDS),
  refresh_token: z.string().min(1).exactOptional(),
  id_token: z.string().min(1).exactOptional(),
  scope: z.string().exactOptional()
})

export type TokenResponse = z.infer<typeof tokenResponseSchema>

export interface TokenRequest {
  readonly provider: OAuthProvider
  readonly client: OAuthClientConfig
  readonly parameters: Readonly<Record<string, string>>
  readonly signal?: AbortSignal
  /** Only who the user is matters, not their mail. */
  readonly identityOnly?: boolean
}

/** Asks the provider's token endpoint. No part of the answer ever stands in a message. */
export async function requestTokens(
  { provider, client, parameters, signal, identityOnly = false }: TokenRequest,
  fetcher: typeof fetch = fetch
): Promise<TokenResponse> {
  // The signal spans the whole exchange, reading the body included. A caller's own abort ends in
  // the same error as a timeout, since `post` catches both.
  const timeout = AbortSignal.timeout(REQUEST_TIMEOUT_MS)
  // The client's fields follow the spread parameters, so they win over parameters of the same
  // name.
  const { ok, body } = await post(
    fetcher,
    oauthEndpoints(provider, client.tenant).token,
    new URLSearchParams({
      ...parameters,
      client_id: client.clientId,
      ...(client.clientSecret && { client_secret: client.clientSecret }),
      ...(provider === 'outlook' && { scope: OAUTH_SCOPES.outlook.join(' ') })
    }),
    signal ? AbortSignal.any([signal, timeout]) : timeout
  )
  // Comes before the schema check: an error body has no tokens, so the schema would hide the
  // provider's reason behind a general message.
  if (!ok) throw new UserFacingError(refusalMessage(errorCode(body), identityOnly))
  const response = tokenResponseSchema.safeParse(body)
  if (!response.success) throw new UserFacingError('The provider returned an invalid authorization response.')
  // OAuth lets a server leave out the scope when it granted what was asked, so a missing one is no
  // error.
  if (!identityOnly && response.data.scope !== undefined) assertMailScopes(provider, response.data.scope)
  return response.data
}

/** The scopes of an answer, one by one. */
export function splitScopes(scope: string): string[] {
  return scope.split(/\s+/).filter((each) => each !== '')
}

async function post(
  fetcher: typeof fetch,
  url: string,
  body: URLSearchParams,
  signal: AbortSignal
): Promise<{ readonly ok: boolean; readonly body: unknown }> {
  try {
    // The form can hold a client secret and a refresh token, so a redirect fails instead of
    // carrying them to another address.
    const response = await fetcher(url, { method: 'POST', body, signal, redirect: 'error' })
    // Awaited inside the `try`, so that a body that isn't JSON is caught here too.
    return { ok: response.ok, body: await response.json() }
  } catch {
    // Without its cause, which may name what was sent.
    throw new UserFacingError('Could not reach the sign-in provider. Check your internet connection and try again.')
  }
}

function errorCode(body: unknown): unknown {
  return typeof body === 'object' && body !== null && 'error' in body ? body.error : undefined
}

function refusalMessage(code: unknown, identityOnly: boolean): string {
  if (code === 'invalid_grant') {
    return identityOnly ? 'The Google sign-in expired. Please try again.' : GRANT_REFUSED_MESSAGE
  }
  if (code === 'invalid_client' || code === 'unauthorized_client') {
    return 'The sign-in app configuration was rejected. Check the client ID and desktop app registration.'
  }
  return identityOnly
    ? 'Google turned down the sign-in. Please try again.'
    : 'The provider rejected mail authorization. Check app permissions and try again.'
}

function assertMailScopes(provider: OAuthProvider, scope: string): void {
  const granted = splitScopes(scope.toLowerCase())
  // Tested first, as this grant needs another remedy than a missing scope. The constant is
  // compared as written with lower-cased scopes, so it has to be in lower case.
  if (provider === 'gmail' && granted.includes(LEGACY_GMAIL_SCOPE)) {
    throw new UserFacingError(
      'Google returned the previous full-mail permission. Remove Pelliwick access in your Google Account, then ' +
        'reconnect to allow the current Gmail API permission.'
    )
  }
  if (!MAIL_SCOPES[provider].every((needed) => granted.includes(needed.toLowerCase()))) {
    throw new UserFacingError('Mail permissions are missing. Sign in again and allow both reading and sending mail.')
  }
}
