/*
 * Pulls and pushes sync items over HTTP and checks each successful answer against a schema before
 * it reaches the caller. Both calls go through `request`, which judges status and content, and
 * from there through `send`, which does the one fetch under a deadline. Nothing is remembered
 * between calls but the options, so the caller keeps the cursor and passes it in again.
 */
import { z } from 'zod'
import type { SyncAck, SyncChange, SyncPage } from '../../bridge/sync.ts'
import { MAX_ACCOUNT_SYNC_CHANGES } from '../../shared/ai-limits.ts'
import { isForeignAnswer, parseJson } from '../ai/json.ts'
import { Deadline } from '../deadline.ts'
import { kindOfStatus, SyncError } from './sync-error.ts'

export const SYNC_KEY = /^[\w-]{1,64}$/

const SYNC_TIMEOUT_MS = 20_000
const MAX_CODE_CHARS = 64

const ackSchema = z.object({ key: z.string().regex(SYNC_KEY), version: z.int().positive(), deleted: z.boolean() })
const acksSchema = z.object({ items: z.array(ackSchema) })
const pageSchema = z.object({
  items: z.array(ackSchema.extend({ data: z.unknown().optional() })),
  cursor: z.int().nonnegative(),
  more: z.boolean(),
  reset: z.boolean()
})
const refusalSchema = z.object({ error: z.object({ code: z.string() }) })

export type SyncKind = 'calendars' | 'reply-drafts'

export interface SyncClientOptions {
  /** The service's address. */
  readonly url: string
  readonly token: string
  readonly timeoutMs?: number
}

/** Speaks the service's sync protocol for one session. Fails with a `SyncError`. */
export class SyncClient {
  private readonly options: SyncClientOptions

  constructor(options: SyncClientOptions) {
    this.options = options
  }

  /** The items that changed after the cursor, or the first page of them. */
  pull(kind: SyncKind, since: number): Promise<SyncPage> {
    // The cursor goes out as a whole number from 0 up: -3 becomes 0 and 12.7 becomes 12.
    return this.request(`/v1/sync/${kind}?since=${Math.max(0, Math.floor(since))}`, pageSchema)
  }

  /** Answers what became of each change, in their order. */
  async push(kind: SyncKind, changes: readonly SyncChange[]): Promise<SyncAck[]> {
    if (changes.length === 0) return []
    // Rejects before anything is sent, and with a `RangeError`; splitting a longer list is up to
    // the caller.
    if (changes.length > MAX_ACCOUNT_SYNC_CHANGES) {
      throw new RangeError(`At most ${MAX_ACCOUNT_SYNC_CHANGES} changes go in one push.`)
    }
    const { items } = await this.request(`/v1/sync/${kind}`, acksSchema, { changes })
    // Callers may pair answers with changes by position, so the keys have to agree one by one:
    // changes a, b answered as b, a count as a bad response.
    const matches = items.length === changes.length && items.every(({ key }, index) => key === changes[index]?.key)
    if (!matches) throw new SyncError('bad-response')
    return items
  }

  private async request<Answer>(path: string, schema: z.ZodType<Answer>, body?: object): Promise<Answer> {
    const { ok, status, text } = await this.send(path, body)
    const json = parseJson(text)
    if (!ok) {
      const code = refusalSchema.safeParse(json).data?.error.code.slice(0, MAX_CODE_CHARS)
      const kind = kindOfStatus(status)
      // A status that speaks of the session counts as such only if the answer isn't a foreign one;
      // otherwise it is reported as 'server'.
      throw new SyncError(kind === 'session' && isForeignAnswer(text) ? 'server' : kind, status, code)
    }
    const answer = schema.safeParse(json)
    if (!answer.success) throw new SyncError('bad-response', status)
    return answer.data
  }

  private async send(path: string, body: object | undefined) {
    const { url, token, timeoutMs = SYNC_TIMEOUT_MS } = this.options
    const deadline = new Deadline(timeoutMs)
    try {
      const response = await fetch(url + path, {
        headers: {
          Authorization: `Bearer ${token}`,
          Accept: 'application/json',
          ...(body && { 'Content-Type': 'application/json' })
        },
        ...(body && { method: 'POST', body: JSON.stringify(body) }),
        credentials: 'omit',
        redirect: 'error',
        signal: deadline.signal
      })
      // The text is read inside the `try`, so the deadline covers the body too and a broken
      // download also ends as a `SyncError`.
      return { ok: response.ok, status: response.status, text: await response.text() }
    } catch {
      throw new SyncError(deadline.expired ? 'timeout' : 'network')
    } finally {
      deadline.disarm()
    }
  }
}
