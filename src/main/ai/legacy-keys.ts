import type { SecretStore } from '../storage/secret-store.ts'

/** Where early versions kept API keys. */
const LEGACY_AI_SECRETS = ['ai:apiKey', 'ai:zhipu:apiKey']

export function removeLegacyAiKeys(secrets: SecretStore): void {
  for (const key of LEGACY_AI_SECRETS) secrets.delete(key)
}
