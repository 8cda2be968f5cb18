export interface SyncItem {
  readonly key: string
  readonly version: number
  readonly deleted: boolean
  readonly data?: unknown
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
  readonly reason: 'off' | 'signed-out' | 'unavailable' | 'limit' | 'too-large' | 'rate' | 'failed'
}

export type PullOutcome =
  | SyncFailure
  | {
      readonly ok: true
      readonly account: string
      readonly items: readonly SyncItem[]
      readonly cursor: number
      readonly more: boolean
      readonly reset: boolean
    }

export type PushOutcome =
  SyncFailure | { readonly ok: true; readonly account: string; readonly items: readonly SyncAck[] }

export interface AccountSyncRequests {
  'sync:pull': (kind: string, since: number) => PullOutcome
  'sync:push': (kind: string, changes: readonly SyncChange[]) => PushOutcome
}
