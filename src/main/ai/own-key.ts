import { z } from 'zod'
import type { OwnKeyInfo } from '../../bridge/ai-account.ts'
import {
  AI_KEY_PROVIDERS,
  API_KEY_PATTERN,
  aiKeyHint,
  type OwnKeyConfig,
  type OwnKeyInput,
  ownKeyAddress,
  ownKeyProblem
} from '../../shared/own-key.ts'
import type { SecretStore } from '../storage/secret-store.ts'
import { AiUserError } from './errors.ts'
import { SecretRecord } from './secret-record.ts'

const storedKey = z.object({
  provider: z.enum(AI_KEY_PROVIDERS),
  baseUrl: z.string().min(1),
  model: z.string().min(1),
  apiKey: z.string().regex(API_KEY_PATTERN)
})

export function ownKeyStore(secrets: SecretStore): SecretRecord<OwnKeyConfig> {
  return new SecretRecord(secrets, {
    key: 'ai:own-key',
    check: trusted,
    unreadable: ['own key', 'ignoring an unreadable saved provider key'],
    refusal: 'Refusing to save a provider key for an address that is not allowed.'
  })
}

/** The form's values as a record. An empty key field keeps the saved key. */
export function resolveOwnKey(input: OwnKeyInput, saved: OwnKeyConfig | null): OwnKeyConfig {
  const problem = ownKeyProblem(input, saved)
  const baseUrl = ownKeyAddress(input)
  const apiKey = input.apiKey?.trim() || saved?.apiKey
  if (problem || !baseUrl || !apiKey) throw new AiUserError(problem ?? 'Enter your API key.')
  return { provider: input.provider, baseUrl, model: input.model.trim(), apiKey }
}

/** All that the page ever sees of the key. */
export function describeOwnKey({ provider, baseUrl, model, apiKey }: OwnKeyConfig): OwnKeyInfo {
  return { provider, baseUrl, model, keyHint: aiKeyHint(apiKey) }
}

/** A saved address has to pass today's rules before the key is sent there. */
function trusted(value: unknown): OwnKeyConfig | null {
  const key = storedKey.safeParse(value).data
  const baseUrl = key && ownKeyAddress(key)
  return baseUrl && (key.provider === 'openai' || baseUrl === key.baseUrl) ? { ...key, baseUrl } : null
}
