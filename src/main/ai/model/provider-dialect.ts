import type { AiKeyProvider } from '../../../shared/own-key.ts'
import type { JsonObject } from '../../storage/json-file.ts'
import type { ErrorDetails } from '../errors.ts'
import type { ChatParams } from './chat.ts'

const LIMIT_FIELDS = ['max_tokens', 'max_completion_tokens'] as const
type LimitField = (typeof LIMIT_FIELDS)[number]

/** What a provider is believed to accept. Every model has its own ways, and only its refusals tell them. */
export interface ProviderDialect {
  readonly tokenLimit: LimitField
  readonly limitRenamed: boolean
  readonly temperature: boolean
  readonly jsonMode: boolean
  readonly streaming: boolean
  /** Whether the provider has to be told not to think: some do by default, and then only in streams. */
  readonly thinkingOff: boolean
  /** The values of "reasoning_effort" that are still to be tried; the first is sent. */
  readonly efforts: readonly string[]
}

const COMPATIBLE_DIALECT: ProviderDialect = {
  tokenLimit: 'max_tokens',
  limitRenamed: false,
  temperature: true,
  jsonMode: true,
  streaming: true,
  thinkingOff: false,
  efforts: []
}

export const STARTING_DIALECTS: Readonly<Record<AiKeyProvider, ProviderDialect>> = {
  openai: { ...COMPATIBLE_DIALECT, tokenLimit: 'max_completion_tokens', efforts: ['none', 'low'] },
  custom: COMPATIBLE_DIALECT
}

export function writeBody(dialect: ProviderDialect, model: string, params: ChatParams, stream: boolean): JsonObject {
  const { messages, max_tokens, temperature, response_format } = params
  const [effort] = dialect.efforts
  return {
    model,
    messages,
    [dialect.tokenLimit]: max_tokens,
    stream: stream && dialect.streaming,
    ...(dialect.temperature && temperature !== undefined && { temperature }),
    ...(dialect.jsonMode && response_format && { response_format }),
    ...(effort && { reasoning_effort: effort }),
    ...(dialect.thinkingOff && { enable_thinking: false })
  }
}

/**
 * The dialect to try after a refusal, or null when the refusal stands. Calls run side by side: where another
 * has made the change since this body was written, the dialect comes back as it is.
 */
export function adaptDialect(
  dialect: ProviderDialect,
  refusal: ErrorDetails,
  sent: JsonObject
): ProviderDialect | null {
  const { status, code, param, detail = '' } = refusal
  if (status !== 400 && status !== 422) return null
  const blames = (field: string) =>
    field in sent && (param === undefined ? detail.includes(field) : param === field || param.startsWith(`${field}.`))

  const limit = LIMIT_FIELDS.find(blames)
  if (limit) {
    if (dialect.tokenLimit !== limit) return dialect
    return dialect.limitRenamed ? null : { ...dialect, tokenLimit: otherLimit(limit), limitRenamed: true }
  }
  if (blames('temperature')) return { ...dialect, temperature: false }
  if (blames('reasoning_effort')) {
    const [effort, ...others] = dialect.efforts
    if (sent.reasoning_effort !== effort) return dialect
    const namesValue = code === 'unsupported_value' || detail.includes(`'${effort}'`)
    return { ...dialect, efforts: namesValue ? others : [] }
  }
  if (blames('response_format')) return { ...dialect, jsonMode: false }
  if (detail.includes('enable_thinking') && !('enable_thinking' in sent)) return { ...dialect, thinkingOff: true }
  return sent.stream === true && blames('stream') ? { ...dialect, streaming: false } : null
}

function otherLimit(field: LimitField): LimitField {
  return field === 'max_tokens' ? 'max_completion_tokens' : 'max_tokens'
}
