import type { FolderReference } from '../mailbox/folders.ts'
import { folderKey, INBOX } from '../store/mail-identity.ts'

/** In milliseconds. */
export interface BackfillConfig {
  readonly startDelayMs: number
  readonly pageGapMs: number
  readonly inputQuietMs: number
  readonly busyRetryMs: number
  readonly rescanMs: number
  readonly backoffBaseMs: number
  readonly backoffMaxMs: number
  readonly idleTimeoutMs: number
}

export const BACKFILL_CONFIG: BackfillConfig = {
  startDelayMs: 5000,
  pageGapMs: 2500,
  inputQuietMs: 4000,
  busyRetryMs: 3000,
  rescanMs: 60_000,
  backoffBaseMs: 15_000,
  backoffMaxMs: 300_000,
  idleTimeoutMs: 5000
}

interface BackfillFailure {
  /** In a row. */
  readonly count: number
  readonly retryAt: number
}

/** By folder key. */
export type BackfillFailures = ReadonlyMap<string, BackfillFailure>

export type BackfillPlan =
  { readonly kind: 'wait'; readonly delayMs: number } | { readonly kind: 'load'; readonly target: FolderReference }

export interface BackfillContext {
  readonly now: number
  readonly failures: BackfillFailures
  /** The folder that had the last turn. */
  readonly lastKey: string | null
  readonly isLoading: (accountId: string) => boolean
}

export function targetKey({ accountId, folder }: FolderReference): string {
  return folderKey(accountId, folder)
}

/** All inboxes first, then the rest; within each the accounts in the user's order. */
export function orderTargets(
  targets: readonly FolderReference[],
  accountIds: readonly string[]
): readonly FolderReference[] {
  return targets
    .filter(({ accountId }) => accountIds.includes(accountId))
    .toSorted(
      (a, b) =>
        tier(a) - tier(b) ||
        accountIds.indexOf(a.accountId) - accountIds.indexOf(b.accountId) ||
        a.folder.localeCompare(b.folder)
    )
}

function tier({ folder }: FolderReference): number {
  return folder === INBOX ? 0 : 1
}

interface BusySignals {
  readonly now: number
  readonly lastInputAt: number
  readonly syncing: boolean
  readonly online: boolean
}

/** How long to keep out of the way; 0 when nobody is there. */
export function busyDelay({ now, lastInputAt, syncing, online }: BusySignals, config = BACKFILL_CONFIG): number {
  const inputWait = Math.max(0, config.inputQuietMs - (now - lastInputAt))
  return syncing || !online ? Math.max(inputWait, config.busyRetryMs) : inputWait
}

/** The folder whose turn it is, or how long to wait for one. */
export function planNext(
  targets: readonly FolderReference[],
  { now, failures, lastKey, isLoading }: BackfillContext,
  config = BACKFILL_CONFIG
): BackfillPlan {
  if (targets.length === 0) return { kind: 'wait', delayMs: config.rescanMs }
  const retryAt = (target: FolderReference) => failures.get(targetKey(target))?.retryAt ?? 0
  const due = targets.filter((target) => retryAt(target) <= now)
  if (due.length === 0) {
    return { kind: 'wait', delayMs: Math.min(config.rescanMs, Math.min(...targets.map(retryAt)) - now) }
  }
  const ready = due.filter(({ accountId }) => !isLoading(accountId))
  const lowest = Math.min(...ready.map(tier))
  const pool = ready.filter((target) => tier(target) === lowest)
  const last = pool.findIndex((target) => targetKey(target) === lastKey)
  const target = pool[(last + 1) % pool.length]
  return target ? { kind: 'load', target } : { kind: 'wait', delayMs: config.busyRetryMs }
}

/** Twice as long after each failure, within bounds. */
export function backoffDelay(count: number, config = BACKFILL_CONFIG): number {
  return Math.min(config.backoffMaxMs, config.backoffBaseMs * 2 ** Math.max(0, count - 1))
}

export function withFailure(
  failures: BackfillFailures,
  key: string,
  now: number,
  config = BACKFILL_CONFIG
): BackfillFailures {
  const count = (failures.get(key)?.count ?? 0) + 1
  return new Map(failures).set(key, { count, retryAt: now + backoffDelay(count, config) })
}

export function withoutFailure(failures: BackfillFailures, key: string): BackfillFailures {
  if (!failures.has(key)) return failures
  return new Map([...failures].filter(([each]) => each !== key))
}
