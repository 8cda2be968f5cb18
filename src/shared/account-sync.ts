// The rules of all that the user's computers share through the AI account, be it calendars or reply drafts.

/** Beside an item, wherever this computer keeps it. */
export interface SyncedRecord {
  /** The account's version that was last seen; 0 while the account isn't known to have the item. */
  readonly version: number
  /** Changes made here that the account hasn't confirmed. */
  readonly edits: number
}

/** How far this computer is in step with one account. */
export interface AccountSyncState {
  readonly account: string
  readonly cursor: number
  /** Items that were removed here, until the account confirms it. */
  readonly removals: readonly string[]
}

export type SyncFailureReason = 'off' | 'signed-out' | 'unavailable' | 'limit' | 'too-large' | 'rate' | 'failed'

/** `syncedAt` is the end of the last run that went well. */
export type AccountSyncStatus =
  | { readonly state: 'off' | 'signed-out' | 'unavailable' }
  | { readonly state: 'syncing'; readonly syncedAt?: number }
  | { readonly state: 'synced'; readonly syncedAt: number }
  | { readonly state: 'error'; readonly error: 'rate' | 'limit' | 'failed'; readonly syncedAt?: number }

export const SYNC_INTERVAL_MS = 300_000
export const FOCUS_SYNC_GAP_MS = 60_000
export const MAX_SYNC_PAGES = 1000

const PAUSES_MS: Readonly<Partial<Record<SyncFailureReason, number>>> = { unavailable: 3_600_000, rate: 60_000 }

/** How long the service wants to be left alone after such an answer. */
export function syncPauseMs(reason: SyncFailureReason): number {
  return PAUSES_MS[reason] ?? 0
}

export function syncingAfter(previous: AccountSyncStatus): AccountSyncStatus {
  return { state: 'syncing', ...lastGoodRun(previous) }
}

export function statusOfFailure(reason: SyncFailureReason, previous: AccountSyncStatus): AccountSyncStatus {
  switch (reason) {
    case 'off':
    case 'signed-out':
    case 'unavailable':
      return { state: reason }
    default:
      return { state: 'error', error: reason === 'too-large' ? 'failed' : reason, ...lastGoodRun(previous) }
  }
}

/** Nothing is known yet of an account that is new to this computer. */
export function syncStateFor(account: string, stored: AccountSyncState | undefined): AccountSyncState {
  return stored?.account === account ? stored : { account, cursor: 0, removals: [] }
}

/** As for an account that has never heard of the item. */
export function offerAgain<Item extends SyncedRecord>(item: Item): Item {
  return { ...item, version: 0, edits: Math.max(1, item.edits) }
}

export function isUnsent({ version, edits }: SyncedRecord): boolean {
  return edits > 0 || version === 0
}

/** Whether an item of the account is passed over for what is here. */
export function outranks(local: SyncedRecord, pulled: Pick<SyncedRecord, 'version'>): boolean {
  return local.edits > 0 || local.version >= pulled.version
}

/** What was changed after `sentEdits` went out is still to be sent. */
export function confirmed<Item extends SyncedRecord>(item: Item, version: number, sentEdits: number | undefined): Item {
  return { ...item, version: Math.max(item.version, version), edits: item.edits === sentEdits ? 0 : item.edits }
}

function lastGoodRun(status: AccountSyncStatus): { readonly syncedAt?: number } {
  return 'syncedAt' in status ? { syncedAt: status.syncedAt } : {}
}
