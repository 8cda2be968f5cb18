import { z } from 'zod'
import type { OAuthConfigInput } from '../../../bridge/accounts.ts'

/** One registration of this application with a provider. */
export interface OAuthClientConfig {
  readonly clientId: string
  /** Only Google gives one to desktop programs. */
  readonly clientSecret?: string
  /**
   * Whom Microsoft lets sign in: "common", "organizations", "consumers", or one organization's id or
   * domain. "common" for Google.
   */
  readonly tenant: string
}

const MAX_CLIENT_ID_CHARS = 1024
const MAX_CLIENT_SECRET_CHARS = 4096
const MAX_TENANT_CHARS = 253

export const oauthProviderSchema = z.enum(['gmail', 'outlook'])

/** The tenant becomes a part of Microsoft's addresses. */
const tenantSchema = z
  .string()
  .trim()
  .min(1, 'Enter a tenant ID or domain')
  .max(MAX_TENANT_CHARS, 'Enter a tenant ID or domain')
  .regex(/^[a-z\d.-]*$/i, 'Enter a tenant ID or domain')

export const storedConfigSchema = z.object({
  clientId: z.string().min(1),
  clientSecret: z.string().exactOptional(),
  tenant: tenantSchema
}) satisfies z.ZodType<OAuthClientConfig>

export const oauthConfigInputSchema = z.object({
  provider: oauthProviderSchema,
  clientId: z.string().trim().max(MAX_CLIENT_ID_CHARS).regex(/^\S*$/, 'Client ID must not contain spaces'),
  clientSecret: z.string().max(MAX_CLIENT_SECRET_CHARS).nullable().exactOptional(),
  tenant: tenantSchema.exactOptional()
}) satisfies z.ZodType<OAuthConfigInput>
