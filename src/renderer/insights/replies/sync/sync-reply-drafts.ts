import {
  MAX_SYNC_PAGES,
  type SyncFailureReason,
  statusOfFailure,
  syncingAfter,
  syncPauseMs
} from '../../../../shared/account-sync.ts'
import { singleFlight } from '../../../../shared/single-flight.ts'
import { getBridge } from '../../../state/bridge.ts'
import { useReplyDrafts } from '../reply-status.ts'
import { loadReplySyncState } from '../reply-sync-state.ts'
import { rescueTypedWords } from '../typed-words.ts'
import { adopt, applyPage } from './apply-page.ts'
import { applyAcks, pendingChanges } from './pending-changes.ts'

const KIND = 'reply-drafts'

/** "other-account": the user has signed in anew meanwhile, which starts a run of its own. */
type Outcome = 'synced' | 'other-account' | SyncFailureReason

let pausedUntil = 0
const run = singleFlight(runOnce)

/** Resolves when a run that began after the call has ended. How it went is in the status alone. */
export function syncReplyDrafts(): Promise<void> {
  return run({ rerunIfBusy: true })
}

export function liftSyncPause(): void {
  pausedUntil = 0
}

async function runOnce(): Promise<void> {
  const now = Date.now()
  if (now < pausedUntil) return
  const { sync, setSync } = useReplyDrafts.getState()
  setSync(syncingAfter(sync))
  const outcome = await pullAndPush(now).catch((error: unknown): Outcome => {
    // Its words might quote a draft.
    console.warn(`[reply-drafts] could not sync: ${error instanceof Error ? error.name : 'unknown error'}`)
    return 'failed'
  })
  if (outcome === 'other-account') return
  if (outcome === 'synced') return setSync({ state: 'synced', syncedAt: Date.now() })
  pausedUntil = Date.now() + syncPauseMs(outcome)
  setSync(statusOfFailure(outcome, sync))
}

async function pullAndPush(now: number): Promise<Outcome> {
  const { sync } = getBridge()
  const state = await loadReplySyncState()
  let page = await sync.pull(KIND, state?.cursor ?? 0)
  if (!page.ok) return page.reason
  const { account } = page
  if (account !== state?.account) {
    await adopt(account)
    if (state?.cursor) page = await sync.pull(KIND, 0)
  }
  for (let pages = 1; ; pages++) {
    if (!page.ok) return page.reason
    if (page.account !== account) return 'other-account'
    await rescueTypedWords(page.items)
    await applyPage(account, page, now)
    if (!page.more || page.items.length === 0 || pages === MAX_SYNC_PAGES) return push(account, now)
    page = await sync.pull(KIND, page.cursor)
  }
}

/** A key goes out once a run, so that the run ends while the user goes on typing. */
async function push(account: string, now: number): Promise<Outcome> {
  const pushed = new Set<string>()
  for (;;) {
    const batch = await pendingChanges(account, pushed)
    if (batch.length === 0) return 'synced'
    const changes = batch.map(({ change }) => change)
    for (const { key } of changes) pushed.add(key)
    const answer = await getBridge().sync.push(KIND, changes)
    if (!answer.ok) return answer.reason
    if (answer.account !== account) return 'other-account'
    await rescueTypedWords(answer.items)
    await applyAcks(account, batch, answer.items, now)
  }
}
