import type { SyncClient } from './sync-client.ts'

export interface ServiceSession {
  readonly url: string
  readonly token: string
  readonly email: string
}

/** What the AI account lends to those who sync through it. */
export interface SyncAccess {
  /** False in a build without a service address. */
  readonly available: boolean
  session(): ServiceSession | null
  client(session: ServiceSession): Pick<SyncClient, 'pull' | 'push'>
  /** Signs out, if that token is still the saved one. */
  endSession(token: string): void
}

/** Names the account that cursors and versions belong to; they mean nothing to another. */
export function accountOf({ url, email }: ServiceSession): string {
  return `${url}\n${email.trim().toLowerCase()}`
}
