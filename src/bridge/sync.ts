import type { SyncFailureReason } from '../shared/account-sync.ts'

export interface SyncItem {
  readonly key: string
  readonly version: number
  readonly deleted: boolean
  readonly data?: unknown
}

export interface SyncPage {
  readonly items: readonly SyncItem[]
  /** Where the next pull goes on. */
  readonly cursor: number
  readonly more: boolean
  /** The service has started over: the versions that the puller knew mean nothing, and it pushes its items again. */
  readonly reset: boolean
}

export type SyncChange =
  | { readonly key: string; readonly deleted: true }
  | { readonly key: string; readonly data: Readonly<Record<string, unknown>> }

export interface SyncAck {
  readonly key: string
  readonly version: number
  readonly deleted: boolean
}

export interface SyncFailure {
  readonly ok: false
  readonly reason: SyncFailureReason
}

export type PullOutcome = SyncFailure | (SyncPage & { readonly ok: true; readonly account: string })

export type PushOutcome =
  SyncFailure | { readonly ok: true; readonly account: string; readonly items: readonly SyncAck[] }

export interface AccountSyncRequests {
  'sync:pull': (kind: string, since: number) => PullOutcome
  'sync:push': (kind: string, changes: readonly SyncChange[]) => PushOutcome
}
