import { z } from 'zod'
import { oauthProviderSchema } from './oauth-client.ts'
import { GMAIL_API_SCOPE, LEGACY_GMAIL_SCOPE } from './oauth-providers.ts'
import { splitScopes, type TokenResponse } from './token-request.ts'

const MAX_SCOPES = 100
const MAX_SCOPE_CHARS = 2000

/**
 * What is kept of an account's grant. The client that it was issued to stands in it, so that a refresh always
 * asks as that client, whatever the settings say by then.
 */
const oauthTokenSchema = z.object({
  provider: oauthProviderSchema,
  clientId: z.string().min(1),
  clientSecret: z.string().exactOptional(),
  tenant: z.string().min(1),
  accessToken: z.string().min(1),
  refreshToken: z.string().min(1),
  /** When the access token ends, in epoch milliseconds. */
  expiresAt: z.number(),
  grantedScopes: z.array(z.string().min(1).max(MAX_SCOPE_CHARS)).max(MAX_SCOPES).exactOptional()
})

export type OAuthTokens = Readonly<z.infer<typeof oauthTokenSchema>>

/** The stored record; one that is damaged counts as missing. */
export function parseTokens(text: string | null): OAuthTokens | null {
  if (text === null) return null
  try {
    return oauthTokenSchema.safeParse(JSON.parse(text)).data ?? null
  } catch {
    return null
  }
}

/** The record after a refresh; what the provider didn't send again stays as it was. */
export function refreshedTokens(tokens: OAuthTokens, response: TokenResponse, now: number): OAuthTokens {
  return {
    ...tokens,
    accessToken: response.access_token,
    refreshToken: response.refresh_token ?? tokens.refreshToken,
    expiresAt: now + response.expires_in * 1000,
    ...(response.scope !== undefined && { grantedScopes: splitScopes(response.scope) })
  }
}

/** Grants from before the Gmail API can't be used with it. */
export function needsNewGmailGrant({ provider, grantedScopes = [] }: OAuthTokens): boolean {
  if (provider !== 'gmail') return false
  return !grantedScopes.includes(GMAIL_API_SCOPE) || grantedScopes.includes(LEGACY_GMAIL_SCOPE)
}
