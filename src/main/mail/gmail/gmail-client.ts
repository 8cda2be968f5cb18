import { isUserFacingError, UserFacingError } from '../../../shared/user-facing-error.ts'
import { type TokenCredential, withRenewal } from '../../accounts/credentials.ts'
import { parseRetryAfter } from '../../retry-after.ts'
import {
  CANCELLED_MESSAGE,
  GmailHttpError,
  isHttpError,
  SENDING_LIMIT_MESSAGE,
  UNCERTAIN_SEND_MESSAGE
} from './gmail-errors.ts'
import { GmailQuota, quotaUnits } from './gmail-quota.ts'
import { IdleTimeout } from './idle-timeout.ts'
import { readJson, readRefusal } from './json-response.ts'
import { retryDelay } from './retry-delay.ts'

const API_HOST = 'https://gmail.googleapis.com'
const USER_PATH = '/gmail/v1/users/me'

const MAX_JSON_BYTES = 8 * 1024 * 1024
const CHUNK_BYTES = 64 * 1024

/** On whose behalf a request is made, and whether it still may be. */
export interface GmailCaller {
  readonly accountId: string
  /** Replaced when it was renewed, for the task's further requests. */
  credential: TokenCredential
  readonly signal: AbortSignal
  /** Throws as soon as the account was removed or its connection replaced. */
  assertActive(): void
  /** Whether another task stands in the queue behind this one. */
  isAwaited(): boolean
}

export interface GmailRequest {
  readonly method?: 'GET' | 'POST'
  /** Sent as JSON, unless it is an upload. */
  readonly body?: object | Upload
  /** The largest answer that is read. */
  readonly maxBytes?: number
  /** A message on its way out: whatever fails once its last byte has gone, it may have been sent. */
  readonly sending?: boolean
}

/** A body that is too large for JSON, in pieces. */
export class Upload {
  readonly contentType: string
  readonly parts: readonly Uint8Array[]

  constructor(contentType: string, parts: readonly Uint8Array[]) {
    this.contentType = contentType
    this.parts = parts
  }
}

/** The one door to the Gmail API: it keeps to each account's quota and to every limit of size and time. */
export class GmailClient {
  private readonly fetcher: typeof fetch
  private readonly timeoutMs: number
  private readonly quotas = new Map<string, GmailQuota>()
  private readonly pieces = new Map<string, number>()

  constructor(fetcher: typeof fetch, timeoutMs: number) {
    this.fetcher = fetcher
    this.timeoutMs = timeoutMs
  }

  request(caller: GmailCaller, path: string, options: GmailRequest = {}): Promise<unknown> {
    return withRenewal(
      caller.credential,
      (error) => isHttpError(error, 401),
      (credential) => {
        caller.credential = credential
        return this.persist(caller, path, options)
      }
    )
  }

  /** How long it takes until the account has so many units free. */
  delayFor(accountId: string, units: number): number {
    return this.quotaOf(accountId).delayFor(units, performance.now())
  }

  forget(accountId: string): void {
    this.quotas.delete(accountId)
  }

  /** Google stumbles now and then, and expects to be asked again. */
  private async persist(caller: GmailCaller, path: string, options: GmailRequest): Promise<unknown> {
    for (let failures = 1; ; failures++) {
      try {
        return await this.attempt(caller, path, options)
      } catch (error) {
        const delay = retryDelay(error, failures)
        if (delay === undefined) throw error
        await wait(caller, delay)
      }
    }
  }

  private async attempt(caller: GmailCaller, path: string, options: GmailRequest): Promise<unknown> {
    const { method = 'GET', body, maxBytes = MAX_JSON_BYTES, sending = false } = options
    await this.reserveQuota(caller, quotaUnits(path), sending)
    const idle = new IdleTimeout(this.timeoutMs, () =>
      this.pieces.set(caller.accountId, this.piecesMoved(caller.accountId) + 1)
    )
    let refusal: Error | undefined
    const upload = body === undefined || body instanceof Upload ? body : jsonUpload(body)
    let unsentBytes = upload ? lengthOf(upload) : 0
    const onTaken = (bytes: number) => {
      unsentBytes -= bytes
      idle.touch()
    }
    try {
      const response = await this.fetcher(addressOf(path, body instanceof Upload), {
        method,
        redirect: 'error',
        signal: AbortSignal.any([caller.signal, idle.signal]),
        headers: {
          Authorization: `Bearer ${caller.credential.accessToken}`,
          ...(upload && { 'Content-Type': upload.contentType, 'Content-Length': String(lengthOf(upload)) })
        },
        ...(upload && { body: streamOf(upload, onTaken), duplex: 'half' })
      })
      idle.touch()
      if (response.ok) return response.status === 204 ? {} : await readJson(response, maxBytes, idle.touch)
      refusal = await refusalOf(response, sending)
      throw refusal
    } catch (error) {
      const mayBeOut = sending && unsentBytes === 0
      // Such a message must not be called cancelled: the user would send it again.
      if (!mayBeOut) caller.assertActive()
      if (error === refusal) throw error
      if (mayBeOut) throw new UserFacingError(UNCERTAIN_SEND_MESSAGE)
      if (isUserFacingError(error)) throw error
      throw new UserFacingError(
        idle.signal.aborted
          ? 'Google did not respond in time. Please try again.'
          : 'Could not reach Gmail. Check your internet connection and try again.'
      )
    } finally {
      idle.stop()
    }
  }

  /** A letter's units are counted, but it doesn't wait for them. */
  private async reserveQuota(caller: GmailCaller, units: number, sending: boolean): Promise<void> {
    caller.assertActive()
    const quota = this.quotaOf(caller.accountId)
    if (sending) return quota.take(units, performance.now())
    for (;;) {
      const delay = quota.reserve(units, performance.now())
      if (delay === 0) return
      await wait(caller, delay)
    }
  }

  /** Rises with every piece of a request or an answer. */
  piecesMoved(accountId: string): number {
    return this.pieces.get(accountId) ?? 0
  }

  private quotaOf(accountId: string): GmailQuota {
    let quota = this.quotas.get(accountId)
    if (!quota) {
      quota = new GmailQuota()
      this.quotas.set(accountId, quota)
    }
    return quota
  }
}

/** Only a refusal below 500 says that a letter wasn't taken; after any other it must not go again. */
async function refusalOf(response: Response, sending: boolean): Promise<Error> {
  const { status, headers } = response
  const { reason, sendingLimit } = status === 403 || status === 429 ? await readRefusal(response) : {}
  await response.body?.cancel().catch(() => {})
  if (sending && sendingLimit) return new UserFacingError(SENDING_LIMIT_MESSAGE)
  if (sending && status >= 500) return new UserFacingError(UNCERTAIN_SEND_MESSAGE)
  return new GmailHttpError(status, reason, parseRetryAfter(headers.get('Retry-After'), Date.now()))
}

/** Fails as soon as the task is stopped, and never keeps the program from ending. */
async function wait({ signal, assertActive }: GmailCaller, delay: number): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>()
  const wake = () => resolve()
  const timer = setTimeout(wake, Math.ceil(delay)).unref()
  signal.addEventListener('abort', wake)
  if (signal.aborted) wake()
  await promise
  signal.removeEventListener('abort', wake)
  clearTimeout(timer)
  assertActive()
  if (signal.aborted) throw new UserFacingError(CANCELLED_MESSAGE)
}

function addressOf(path: string, upload: boolean): string {
  return upload ? `${API_HOST}/upload${USER_PATH}${path}?uploadType=multipart` : `${API_HOST}${USER_PATH}${path}`
}

function jsonUpload(body: object): Upload {
  return new Upload('application/json', [Buffer.from(JSON.stringify(body))])
}

function lengthOf({ parts }: Upload): number {
  return parts.reduce((total, part) => total + part.byteLength, 0)
}

/** Each piece is asked for when the one before it has left, which is how a slow line shows that it moves. */
function streamOf(upload: Upload, onTaken: (bytes: number) => void): ReadableStream<Uint8Array> {
  const pieces = piecesOf(upload)
  return new ReadableStream<Uint8Array>(
    {
      pull(controller) {
        const next = pieces.next()
        onTaken(next.done ? 0 : next.value.byteLength)
        if (next.done) controller.close()
        else controller.enqueue(next.value)
      }
    },
    { highWaterMark: 0 }
  )
}

function* piecesOf({ parts }: Upload): Generator<Uint8Array> {
  for (const part of parts) {
    for (let start = 0; start < part.byteLength; start += CHUNK_BYTES) yield part.subarray(start, start + CHUNK_BYTES)
  }
}
