import type { OwnKeyConfig } from '../../shared/own-key.ts'
import type { ChatClient } from './model/chat-client.ts'

const QUOTA_RECHECK_MS = 15 * 60_000
const RATE_RECHECK_MS = 60_000
const MIN_RATE_WAIT_MS = 1000
/** A limit by the day is looked at now and then: it may have been lifted. */
const MAX_RATE_WAIT_MS = 60 * 60_000

/** Who pays for a request, known by identity: the saved key's very record, or the session's token. */
export type RouteOwner = OwnKeyConfig | string

/** The way to a model for as long as its owner stays the same. A new owner gets a new route, and so no old pause. */
export class Route {
  readonly owner: RouteOwner
  readonly client: ChatClient
  private pausedUntil = 0
  private slowedUntil = 0
  private slowdowns = 0

  constructor(owner: RouteOwner, client: ChatClient) {
    this.owner = owner
    this.client = client
  }

  /** While it is, only what the user asks for goes out. */
  get paused(): boolean {
    return Date.now() < this.pausedUntil
  }

  pause(): void {
    this.pausedUntil = Date.now() + QUOTA_RECHECK_MS
  }

  resume(): void {
    this.pausedUntil = 0
  }

  /** Before then nothing goes out that the user hasn't asked for; null when nothing has to wait. */
  get waitUntil(): number | null {
    return Date.now() < this.slowedUntil ? this.slowedUntil : null
  }

  /** There were too many requests. The wait grows with each refusal in a row; those of one moment count as one. */
  slowDown(retryAfterMs = RATE_RECHECK_MS): void {
    if (this.waitUntil !== null) return
    const wait = Math.max(retryAfterMs, MIN_RATE_WAIT_MS) * 2 ** this.slowdowns++
    this.slowedUntil = Date.now() + Math.min(wait, MAX_RATE_WAIT_MS)
  }

  noteAnswer(): void {
    this.slowdowns = 0
  }
}
