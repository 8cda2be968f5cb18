import type { JsonObject } from '../../storage/json-file.ts'
import { logAiError, ServiceError } from '../errors.ts'
import { extractJsonObject } from '../json.ts'
import { type ChatParams, JSON_ANSWER } from '../model/chat.ts'
import type { ChatClient } from '../model/chat-client.ts'
import { serviceFilterError } from '../service-errors.ts'

const MAX_TOKENS = 4000
const TIMEOUT_MS = 60_000

/** A task that the model answers with one JSON object. */
export interface JsonTask {
  /** For the log. */
  readonly name: string
  readonly temperature: number
  readonly cutShort: string
}

/** Asks for the whole answer at once. `read` answers nothing for an object that isn't what the task asks for. */
export async function askForJson<Answer>(
  client: ChatClient,
  { name, temperature, cutShort }: JsonTask,
  messages: ChatParams['messages'],
  read: (json: JsonObject) => Answer | undefined
): Promise<Answer> {
  const params = { messages, max_tokens: MAX_TOKENS, temperature, response_format: JSON_ANSWER }
  const { content, finishReason } = await client.complete(params, { timeoutMs: TIMEOUT_MS }).catch((error: unknown) => {
    logAiError(`${name} request failed`, error)
    throw error
  })
  if (finishReason === 'sensitive') throw serviceFilterError()
  if (finishReason === 'length') throw new ServiceError('truncated', cutShort)
  const json = extractJsonObject(content)
  const answer = json && read(json)
  if (answer !== undefined) return answer
  // Never the content: it is about the user's mail.
  logAiError(`${name} unreadable`, `${content.length} chars, finish_reason=${finishReason}`)
  throw client.badAnswer()
}
