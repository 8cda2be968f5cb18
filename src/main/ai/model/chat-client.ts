import { setTimeout as delay } from 'node:timers/promises'
import { Deadline } from '../../deadline.ts'
import type { JsonObject } from '../../storage/json-file.ts'
import { abortError, isRetryable, logAiError, networkDetail, ServiceError } from '../errors.ts'
import { errorFieldsIn, isJsonObject, parseJson } from '../json.ts'
import type { ChatParams, ChatWire, Completion } from './chat.ts'
import { readEvents } from './event-stream.ts'
import { SERVICE_WIRE } from './service-wire.ts'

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
      response = await fetch(this.url, { method: 'POST', headers, body: JSON.stringify(body), signal })
    } catch (error) {
      if (signal.aborted) throw error
      return this.networkError(error)
    }
    if (response.ok) return response
    const { status } = response
    return this.wire.apiError(errorFieldsIn(parseJson(await response.text()), status, this.#token) ?? { status })
  }

  private async readWhole(response: Response): Promise<Completion> {
    const json = parseJson(await response.text())
    if (!json) throw this.wire.badResponse()
    return this.readChoice(json, 'message', response.status)
  }

  private async readStream(
    events: AsyncIterable<string>,
    onDelta: (text: string) => void,
    signal: AbortSignal
  ): Promise<Completion> {
    let gathered: Completion = { content: '' }
    for await (const data of events) {
      // One chunk may hold many events, and the caller may give up at any of them.
      signal.throwIfAborted()
      if (data === '[DONE]') break
      const json = parseJson(data)
      if (!json) {
        logAiError('chat stream', `skipped a malformed event (${data.length} chars)`)
        continue
      }
      const piece = this.readChoice(json, 'delta', 200)
      gathered = { ...gathered, ...piece, content: gathered.content + piece.content }
      if (piece.content !== '') onDelta(piece.content)
    }
    return gathered
  }

  private readChoice(json: JsonObject, member: 'message' | 'delta', status: number): Completion {
    const refusal = errorFieldsIn(json, status, this.#token)
    if (refusal) throw this.wire.apiError(refusal)
    const choice: unknown = Array.isArray(json.choices) ? json.choices[0] : undefined
    if (!isJsonObject(choice)) return { content: '' }
    const { [member]: said, finish_reason: reason } = choice
    return {
      content: isJsonObject(said) && typeof said.content === 'string' ? said.content : '',
      ...(typeof reason === 'string' && { finishReason: this.wire.finishReason?.(reason) ?? reason })
    }
  }

  private networkError(cause: unknown): ServiceError {
    return this.wire.networkError(networkDetail(cause, this.#token))
  }
}
