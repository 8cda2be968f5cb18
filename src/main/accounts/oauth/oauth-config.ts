import type { OAuthClientSettings } from '../../../bridge/accounts.ts'
import type { OAuthProvider } from '../../../shared/providers.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { parse } from '../../../shared/validation.ts'
import type { SecretStore } from '../../storage/secret-store.ts'
import { BUILT_IN_CLIENTS, type BuiltInClients } from './built-in-clients.ts'
import { type OAuthClientConfig, oauthConfigInputSchema, storedConfigSchema } from './oauth-client.ts'

type Environment = Readonly<Record<string, string | undefined>>

export interface ResolvedClient {
  readonly config: OAuthClientConfig
  readonly source: 'settings' | 'environment' | 'application'
}

const ENVIRONMENT_PREFIX = { gmail: 'GOOGLE', outlook: 'MICROSOFT' } as const

const configKey = (provider: OAuthProvider): string => `oauth:${provider}:config`

/**
 * Decides which client registration a mailbox signs in with: the user's own, the environment's, or the one
 * built into the application. Everything is read afresh, so that a change counts from the next sign-in.
 */
export class OAuthConfig {
  private readonly secrets: SecretStore
  private readonly environment: Environment
  private readonly builtIn: BuiltInClients

  constructor(
    secrets: SecretStore,
    environment: Environment = process.env,
    builtIn: BuiltInClients = BUILT_IN_CLIENTS
  ) {
    this.secrets = secrets
    this.environment = environment
    this.builtIn = builtIn
  }

  get(provider: OAuthProvider): OAuthClientConfig | null {
    return this.resolve(provider)?.config ?? null
  }

  resolve(provider: OAuthProvider): ResolvedClient | null {
    const saved = this.saved(provider)
    return saved ? { config: saved, source: 'settings' } : this.provided(provider)
  }

  /** What the settings page may know. It never sees a secret, nor the built-in client, which a form could save. */
  list(): OAuthClientSettings[] {
    return (['gmail', 'outlook'] as const).map((provider) => {
      const resolved = this.resolve(provider)
      const shown = resolved?.source === 'application' ? undefined : resolved?.config
      return {
        provider,
        clientId: shown?.clientId ?? '',
        hasClientSecret: Boolean(shown?.clientSecret),
        tenant: shown?.tenant ?? 'common',
        configured: resolved !== null,
        source: resolved?.source ?? 'none'
      }
    })
  }

  /** Saves the user's own registration, or removes it when the client id is empty. */
  set(input: unknown): OAuthClientSettings[] {
    const {
      provider,
      clientId,
      clientSecret,
      tenant = 'common'
    } = parse(oauthConfigInputSchema, input, 'Check the authorization settings')
    const secret = provider === 'gmail' ? (clientSecret === undefined ? this.secretOf(clientId) : clientSecret) : null
    const config: OAuthClientConfig = { clientId, ...(secret && { clientSecret: secret }), tenant }
    try {
      if (clientId === '') this.secrets.delete(configKey(provider))
      else this.secrets.set(configKey(provider), JSON.stringify(config))
    } catch (cause) {
      throw new UserFacingError('Authorization settings could not be saved securely on this computer.', { cause })
    }
    return this.list()
  }

  /** The secret that goes on being used when the form comes back without one. */
  private secretOf(clientId: string): string | undefined {
    const current = this.get('gmail')
    return current?.clientId === clientId ? current.clientSecret : undefined
  }

  private saved(provider: OAuthProvider): OAuthClientConfig | null {
    const config = readStored(this.secrets.get(configKey(provider)))
    return config && provider === 'outlook' ? { clientId: config.clientId, tenant: config.tenant } : config
  }

  private provided(provider: OAuthProvider): ResolvedClient | null {
    const prefix = ENVIRONMENT_PREFIX[provider]
    const google = provider === 'gmail'
    const builtIn = this.builtIn[provider]
    const clientId = this.environment[`${prefix}_OAUTH_CLIENT_ID`]?.trim()
    const tenant = google ? undefined : this.environment.MICROSOFT_OAUTH_TENANT?.trim()
    const secret = google ? this.environment.GOOGLE_OAUTH_CLIENT_SECRET : undefined
    // The built-in secret belongs to the built-in client and is never sent with another.
    const ownSecret = !clientId || clientId === builtIn?.clientId ? builtIn?.clientSecret : undefined
    const clientSecret = google ? secret || ownSecret : undefined

    const config = storedConfigSchema.safeParse({
      clientId: clientId || builtIn?.clientId,
      ...(clientSecret && { clientSecret }),
      tenant: tenant || builtIn?.tenant || 'common'
    })
    if (!config.success) return null
    return { config: config.data, source: clientId || tenant || secret ? 'environment' : 'application' }
  }
}

function readStored(text: string | null): OAuthClientConfig | null {
  if (text === null) return null
  try {
    return storedConfigSchema.safeParse(JSON.parse(text)).data ?? null
  } catch {
    return null
  }
}
