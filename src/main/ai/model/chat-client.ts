import { setTimeout as delay } from 'node:timers/promises'
import { Deadline } from '../../deadline.ts'
import { parseRetryAfter } from '../../retry-after.ts'
import type { JsonObject } from '../../storage/json-file.ts'
import { abortError, isRetryable, logAiError, networkDetail, ServiceError, scrub } from '../errors.ts'
import { isForeignAnswer, isJsonObject, parseJsonValue } from '../json.ts'
import type { ChatParams, ChatWire, Completion } from './chat.ts'
import { readEvents } from './event-stream.ts'
import { newAddress, post } from './post.ts'
import { SERVICE_WIRE } from './service-wire.ts'
import { ThoughtFilter, withoutThoughts } from './thoughts.ts'

export const FIRST_BYTE_TIMEOUT_MS = 45_000
const DEFAULT_RETRY_DELAY_MS = 800
const MAX_RETRIES = 1
const MAX_ADAPTATIONS = 8

export interface ChatClientOptions {
  readonly baseUrl: string
  /** The session's token or the user's API key. */
  readonly token: string
  readonly wire?: ChatWire
  readonly retryDelayMs?: number
}

export interface CompleteOptions {
  /** For the whole call, its retry and the reading of the answer included. */
  readonly timeoutMs: number
  readonly signal?: AbortSignal
}

export interface StreamOptions {
  /** Once the answer has begun it may take as long as it likes. */
  readonly firstByteTimeoutMs: number
  readonly onDelta: (text: string) => void
  readonly signal?: AbortSignal
}

/** The one way to a model. Calls fail with a `ServiceError`, or with the abort error when their caller gave up. */
export class ChatClient {
  private readonly url: string
  readonly #token: string
  private readonly wire: ChatWire
  private readonly retryDelayMs: number

  constructor({ baseUrl, token, wire = SERVICE_WIRE, retryDelayMs = DEFAULT_RETRY_DELAY_MS }: ChatClientOptions) {
    this.url = baseUrl + wire.path
    this.#token = token
    this.wire = wire
    this.retryDelayMs = retryDelayMs
  }

  get capsAtQuota(): boolean {
    return this.wire.capsAtQuota
  }

  /** For an answer that isn't what the task has asked for. */
  badAnswer(): ServiceError {
    return this.wire.badAnswer()
  }

  complete(params: ChatParams, { timeoutMs, signal }: CompleteOptions): Promise<Completion> {
    return this.within(timeoutMs, signal, async (limited) => this.readWhole(await this.send(params, false, limited)))
  }

  stream(params: ChatParams, { firstByteTimeoutMs, onDelta, signal }: StreamOptions): Promise<Completion> {
    return this.within(firstByteTimeoutMs, signal, async (limited, deadline) => {
      const response = await this.send(params, true, limited)
      if (response.body && response.headers.get('Content-Type')?.includes('text/event-stream')) {
        return this.readStream(
          readEvents(response.body, () => deadline.disarm()),
          onDelta,
          limited
        )
      }
      const whole = await this.readWhole(response)
      if (whole.content !== '') onDelta(whole.content)
      return whole
    })
  }

  private async within(
    ms: number,
    caller: AbortSignal | undefined,
    call: (signal: AbortSignal, deadline: Deadline) => Promise<Completion>
  ): Promise<Completion> {
    const deadline = new Deadline(ms)
    try {
      return await call(caller ? AbortSignal.any([caller, deadline.signal]) : deadline.signal, deadline)
    } catch (error) {
      if (caller?.aborted) throw abortError()
      if (deadline.expired) throw this.wire.timeoutError()
      throw error instanceof ServiceError ? error : this.networkError(error)
    } finally {
      deadline.disarm()
    }
  }

  private async send(params: ChatParams, stream: boolean, signal: AbortSignal): Promise<Response> {
    let adaptations = 0
    let retries = 0
    for (;;) {
      const body = this.wire.body(params, stream)
      const outcome = await this.attempt(body, signal)
      if (!(outcome instanceof ServiceError)) return outcome
      if (adaptations < MAX_ADAPTATIONS && this.wire.adapt?.(outcome, body)) {
        adaptations++
        continue
      }
      if (retries === MAX_RETRIES || !isRetryable(outcome)) throw outcome
      retries++
      logAiError('chat request failed; retrying once', outcome)
      await delay(this.retryDelayMs, undefined, { signal })
    }
  }

  private async attempt(body: JsonObject, signal: AbortSignal): Promise<Response | ServiceError> {
    const headers = { Authorization: `Bearer ${this.#token}`, 'Content-Type': 'application/json' }
    let response: Response
    try {
      response = await post(this.url, { headers, body: JSON.stringify(body), signal })
    } catch (error) {
      if (signal.aborted) throw error
      return this.networkError(error)
    }
    if (response.ok) return response
    const { status } = response
    const text = await response.text()
    const said = this.wire.readError(parseJsonValue(text), status, this.#token)
    const retryAfterMs = parseRetryAfter(response.headers.get('Retry-After'), Date.now())
    const target = newAddress(response)
    return this.wire.apiError({
      ...(said ?? { status, isForeign: isForeignAnswer(text) }),
      ...(retryAfterMs !== undefined && { retryAfterMs }),
      ...(target && { movedTo: scrub(target.origin + target.pathname, this.#token) })
    })
  }

  private async readWhole(response: Response): Promise<Completion> {
    const whole = this.readChoice(parseJsonValue(await response.text()), 'message', response.status)
    if (!whole) throw this.wire.badResponse()
    return { ...whole, content: withoutThoughts(whole.content) }
  }

  private async readStream(
    events: AsyncIterable<string>,
    onDelta: (text: string) => void,
    signal: AbortSignal
  ): Promise<Completion> {
    let gathered: Completion = { content: '' }
    let isDone = false
    const filter = new ThoughtFilter()
    for await (const data of events) {
      // One chunk may hold many events, and the caller may give up at any of them.
      signal.throwIfAborted()
      isDone = data === '[DONE]'
      if (isDone) break
      const json = parseJsonValue(data)
      if (json === undefined) {
        logAiError('chat stream', `skipped a malformed event (${data.length} chars)`)
        continue
      }
      const piece = this.readChoice(json, 'delta', 200)
      if (!piece) continue
      gathered = { ...gathered, ...piece, content: gathered.content + piece.content }
      const visible = filter.push(piece.content)
      if (visible !== '') onDelta(visible)
    }
    const { content, finishReason } = gathered
    // A line that is closed early may look like the end of the answer.
    if (finishReason === 'error' || (finishReason === undefined && !isDone))
      throw this.networkError(new Error('the stream ended before the answer did'))
    return { ...gathered, content: withoutThoughts(content) }
  }

  /** Nothing where there is no choice, as in an event that only counts tokens. */
  private readChoice(json: unknown, member: 'message' | 'delta', status: number): Completion | undefined {
    const refusal = this.wire.readError(json, status, this.#token)
    if (refusal) throw this.wire.apiError(refusal)
    const choice: unknown = isJsonObject(json) && Array.isArray(json.choices) ? json.choices[0] : undefined
    if (!isJsonObject(choice)) return undefined
    const { [member]: said, finish_reason: reason } = choice
    return {
      content: isJsonObject(said) ? textOf(said.content) : '',
      ...(typeof reason === 'string' && reason !== '' && { finishReason: this.wire.finishReason?.(reason) ?? reason })
    }
  }

  private networkError(cause: unknown): ServiceError {
    return this.wire.networkError(networkDetail(cause, this.#token))
  }
}

/** Some models answer in parts, of which only those of the type "text" are the answer. */
function textOf(content: unknown): string {
  if (typeof content === 'string') return content
  const parts = Array.isArray(content) ? content.filter(isJsonObject) : []
  return parts.map(({ type, text }) => (type === 'text' && typeof text === 'string' ? text : '')).join('')
}
