import { lookup } from '../../../shared/lookup.ts'
import type { OwnKeyConfig } from '../../../shared/own-key.ts'
import { prompt } from '../prompt-text.ts'
import { type ChatWire, JSON_ANSWER } from './chat.ts'
import { ChatClient, type ChatClientOptions } from './chat-client.ts'
import { adaptDialect, STARTING_DIALECTS, writeBody } from './provider-dialect.ts'
import { providerErrors } from './provider-errors.ts'
import { readRefusal } from './provider-refusal.ts'

const KEY_CHECK_TIMEOUT_MS = 45_000

/** What providers say in place of the usual words. */
const FINISH_REASONS: Readonly<Record<string, string>> = {
  eos: 'stop',
  eos_token: 'stop',
  end_turn: 'stop',
  max_tokens: 'length',
  model_length: 'length',
  content_filter: 'sensitive'
}

/** A client for the user's own key. It keeps what it learns of the provider's dialect for as long as it lives. */
export function createProviderClient(key: OwnKeyConfig, options?: Pick<ChatClientOptions, 'retryDelayMs'>): ChatClient {
  return new ChatClient({ ...options, baseUrl: key.baseUrl, token: key.apiKey, wire: providerWire(key) })
}

/** Any answer will do. The request has the fields of a real one, so that the client learns what is refused. */
export async function checkProvider(client: ChatClient): Promise<void> {
  const content = prompt`Reply with the JSON object {"ok":true} and nothing else.`
  await client.complete(
    { messages: [{ role: 'user', content }], max_tokens: 200, temperature: 0.1, response_format: JSON_ANSWER },
    { timeoutMs: KEY_CHECK_TIMEOUT_MS }
  )
}

function providerWire(key: OwnKeyConfig): ChatWire {
  let dialect = STARTING_DIALECTS[key.provider]
  return {
    path: '/chat/completions',
    capsAtQuota: false,
    body: (params, stream) => writeBody(dialect, key.model, params, stream),
    readError: readRefusal,
    ...providerErrors(key),
    adapt(error, sent) {
      const next = adaptDialect(dialect, error, sent)
      dialect = next ?? dialect
      return next !== null
    },
    finishReason: (reason) => lookup(FINISH_REASONS, reason) ?? reason
  }
}
