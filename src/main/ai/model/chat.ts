import type { JsonObject } from '../../storage/json-file.ts'
import type { ServiceError } from '../errors.ts'
import type { ErrorFields } from '../json.ts'
import type { PromptText } from '../prompt-text.ts'

export interface ChatMessage {
  readonly role: 'system' | 'user' | 'assistant'
  readonly content: PromptText
}

/** What a task asks of the model, under the names that it is sent by. */
export interface ChatParams {
  readonly messages: readonly ChatMessage[]
  readonly max_tokens: number
  readonly temperature?: number
  readonly response_format?: typeof JSON_ANSWER
}

export const JSON_ANSWER = { type: 'json_object' } as const

export interface Completion {
  readonly content: string
  /** "stop", "length" for an answer that was cut, "sensitive" for one that a filter blocked, or a model's own word. */
  readonly finishReason?: string
}

/** What differs between the service and a provider of the user's own. */
export interface ChatWire {
  readonly path: string
  /** Whether an answer is also cut where the user's quota ends. */
  readonly capsAtQuota: boolean
  /** Asked anew for every attempt. */
  body(params: ChatParams, stream: boolean): JsonObject
  /** What the answer says of an error, without the secret; nothing when it is none. */
  readError(answer: unknown, status: number, secret: string): ErrorFields | undefined
  apiError(fields: ErrorFields): ServiceError
  networkError(detail: string): ServiceError
  timeoutError(): ServiceError
  /** For an answer that isn't one of a model. */
  badResponse(): ServiceError
  /** For a model's answer that isn't what the task has asked for. */
  badAnswer(): ServiceError
  /** True when the refusal has changed what `body` answers, so that another attempt is worthwhile. */
  adapt?(error: ServiceError, sent: JsonObject): boolean
  finishReason?(reason: string): string
}
