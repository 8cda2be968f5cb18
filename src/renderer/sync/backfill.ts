import type { FolderReference } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import {
  BACKFILL_CONFIG,
  type BackfillConfig,
  type BackfillFailures,
  busyDelay,
  orderTargets,
  planNext,
  targetKey,
  withFailure,
  withoutFailure
} from './backfill-plan.ts'
import { isAccountRemoved } from './configured-account.ts'
import { foldersWithOlderMail, isLoadingOlderMail, loadOlderPage } from './older-mail.ts'
import { isSyncBusy } from './sync-activity.ts'

const INPUT_EVENTS = ['pointerdown', 'keydown', 'wheel'] as const

/** What a run works with; tests bring their own. */
export interface BackfillDeps {
  readonly now: () => number
  readonly isOnline: () => boolean
  readonly isSyncBusy: () => boolean
  readonly isLoading: (accountId: string) => boolean
  readonly listTargets: () => Promise<readonly FolderReference[]>
  readonly loadPage: (target: FolderReference) => Promise<unknown>
  /** Runs the task later, at an idle moment; answers what takes it back. */
  readonly schedule: (task: () => void, delayMs: number) => () => void
  readonly onUserInput: (listener: () => void) => () => void
}

interface BackfillOptions {
  readonly config?: Partial<BackfillConfig>
  readonly deps?: Partial<BackfillDeps>
}

/** Fetches older mail a page at a time while the user is away from the window. */
export function startBackfill(options: BackfillOptions = {}): () => void {
  if (getBridge().platform === 'web-demo') return () => {}
  const config = { ...BACKFILL_CONFIG, ...options.config }
  return runBackfill({ ...defaultDeps(config), ...options.deps }, config)
}

export function runBackfill(deps: BackfillDeps, config: BackfillConfig): () => void {
  let stopped = false
  let cancel = () => {}
  let lastInputAt = Number.NEGATIVE_INFINITY
  let lastKey: string | null = null
  let failures: BackfillFailures = new Map()
  const droppedAccounts = new Set<string>()

  /** One look at what can be done; answers when to look again. */
  const step = async (): Promise<number> => {
    const targets = (await deps.listTargets()).filter(({ accountId }) => !droppedAccounts.has(accountId))
    const now = deps.now()
    const wait = busyDelay({ now, lastInputAt, syncing: deps.isSyncBusy(), online: deps.isOnline() }, config)
    if (stopped || wait > 0) return wait
    const plan = planNext(targets, { now, failures, lastKey, isLoading: deps.isLoading }, config)
    if (plan.kind === 'wait') return plan.delayMs
    // The turn passes before the page is asked for, so that a folder that fails doesn't keep it.
    lastKey = targetKey(plan.target)
    await load(plan.target, lastKey)
    return config.pageGapMs
  }

  const load = async (target: FolderReference, key: string): Promise<void> => {
    try {
      await deps.loadPage(target)
      failures = withoutFailure(failures, key)
    } catch (error) {
      if (isAccountRemoved(error)) {
        droppedAccounts.add(target.accountId)
        return
      }
      failures = withFailure(failures, key, deps.now(), config)
      console.warn('[backfill]', target.accountId, target.folder, error)
    }
  }

  const scheduleStep = (delayMs: number): void => {
    cancel = deps.schedule(() => {
      step()
        .catch((error: unknown) => {
          console.warn('[backfill]', error)
          return config.rescanMs
        })
        .then((next) => {
          if (!stopped) scheduleStep(next)
        })
    }, delayMs)
  }

  const stopListening = deps.onUserInput(() => {
    lastInputAt = deps.now()
  })
  scheduleStep(config.startDelayMs)

  return () => {
    stopped = true
    cancel()
    stopListening()
  }
}

function defaultDeps(config: BackfillConfig): BackfillDeps {
  return {
    now: Date.now,
    isOnline: () => navigator.onLine,
    isSyncBusy,
    isLoading: isLoadingOlderMail,
    listTargets: currentTargets,
    loadPage: loadOlderPage,
    schedule: scheduleWhenIdle(config.idleTimeoutMs),
    onUserInput: listenForInput
  }
}

async function currentTargets(): Promise<readonly FolderReference[]> {
  const accountIds = useApp.getState().accounts.map(({ id }) => id)
  return orderTargets(await foldersWithOlderMail(accountIds), accountIds)
}

function scheduleWhenIdle(timeout: number): BackfillDeps['schedule'] {
  return (task, delayMs) => {
    let idle = 0
    const timer = setTimeout(() => {
      idle = requestIdleCallback(task, { timeout })
    }, delayMs)
    return () => {
      clearTimeout(timer)
      cancelIdleCallback(idle)
    }
  }
}

function listenForInput(listener: () => void): () => void {
  const options = { capture: true, passive: true }
  for (const event of INPUT_EVENTS) window.addEventListener(event, listener, options)
  return () => {
    for (const event of INPUT_EVENTS) window.removeEventListener(event, listener, options)
  }
}
