import type { OwnKeyConfig } from '../../shared/own-key.ts'
import type { ChatClient } from './model/chat-client.ts'

const QUOTA_RECHECK_MS = 15 * 60_000

/** Who pays for a request, known by identity: the saved key's very record, or the session's token. */
export type RouteOwner = OwnKeyConfig | string

/** The way to a model for as long as its owner stays the same. A new owner gets a new route, and so no old pause. */
export class Route {
  readonly owner: RouteOwner
  readonly client: ChatClient
  private pausedUntil = 0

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
}
