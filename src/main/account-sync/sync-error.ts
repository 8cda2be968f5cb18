import type { SyncFailureReason } from '../../shared/account-sync.ts'

export type SyncErrorKind =
  | 'session'
  | 'unavailable'
  | 'limit'
  | 'too-large'
  | 'invalid'
  | 'rate'
  | 'timeout'
  | 'server'
  | 'network'
  | 'bad-response'

const STATUS_KINDS: Readonly<Record<number, SyncErrorKind>> = {
  400: 'invalid',
  401: 'session',
  403: 'session',
  404: 'unavailable',
  409: 'limit',
  413: 'too-large',
  422: 'invalid',
  429: 'rate',
  504: 'timeout'
}

/** Why a request of the account sync failed. Fit for the log: it holds neither the token nor an item. */
export class SyncError extends Error {
  readonly kind: SyncErrorKind
  readonly status: number | undefined
  /** The service's own word for it. */
  readonly code: string | undefined

  constructor(kind: SyncErrorKind, status?: number, code?: string) {
    const answer = status === undefined ? '' : ` (HTTP ${status}${code ? `, ${code}` : ''})`
    super(`Sync failed: ${kind}${answer}.`)
    this.name = 'SyncError'
    this.kind = kind
    this.status = status
    this.code = code
  }
}

/** What those who sync make of it, in whichever process they run. */
export function syncFailureReason(error: unknown): SyncFailureReason {
  if (!(error instanceof SyncError)) return 'failed'
  const { kind } = error
  if (kind === 'session') return 'signed-out'
  return kind === 'unavailable' || kind === 'limit' || kind === 'too-large' || kind === 'rate' ? kind : 'failed'
}

export function kindOfStatus(status: number): SyncErrorKind {
  return STATUS_KINDS[status] ?? 'server'
}
