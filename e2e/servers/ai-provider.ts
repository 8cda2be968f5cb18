import type { OwnKeyConfig } from '../../src/shared/own-key.ts'
import { type JsonApi, startJsonApi } from './json-api.ts'
import { Model, refusal } from './model.ts'

export interface AiProvider extends JsonApi {
  /** What `ai.setOwnKey` takes to use this provider. */
  readonly key: OwnKeyConfig
  readonly model: Model
  /** The keys that it accepts. */
  readonly validKeys: Set<string>
}

/** Like real providers, it quotes the key. */
export function refusalOfKey(key: string): Response {
  return refusal(401, { code: 'invalid_api_key', message: `Incorrect API key provided: ${key}` })
}

/** A provider for a user's own key. */
export async function startAiProvider(): Promise<AiProvider> {
  const api = await startJsonApi()
  const model = new Model()
  const key = {
    provider: 'custom',
    baseUrl: `${api.url}/v1`,
    model: 'small',
    apiKey: `own-${crypto.randomUUID()}`
  } as const
  const validKeys = new Set<string>([key.apiKey])
  api.route('POST /v1/chat/completions', ({ token, body, signal }) =>
    validKeys.has(token) ? model.serve(body, signal) : refusalOfKey(token)
  )
  return { ...api, key, model, validKeys }
}
