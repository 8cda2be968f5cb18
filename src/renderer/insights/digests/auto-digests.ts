import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { db } from '../../store/database.ts'
import { onInboxSynced } from '../../sync/sync-all.ts'
import { digestBacklog } from './digest-backlog.ts'
import { digestsSettled, enqueueDigests } from './digest-queue.ts'

/** Mail that fails each time isn't asked about more often. */
const CATCH_UP_INTERVAL_MS = 60 * 60_000

/**
 * Has the mail of every sync digested, and what was left undone: by an earlier start, or while the AI refused, as for an
 * unpaid bill. Returns how to stop.
 */
export function startAutoDigests(): () => void {
  const renewQuota = quotaRenewer()
  let backlog: 'before-sync' | 'due' | 'done' = 'before-sync'
  let caughtUpAt = 0

  // Only the AI account tells whether an offline extract is still the best there is, and it may come late.
  const catchUp = () => {
    const { ai, prefs } = useApp.getState()
    if (backlog !== 'due' || ai === null) return
    backlog = 'done'
    caughtUpAt = Date.now()
    if (prefs.autoDigest) digestBacklog().catch((error: unknown) => console.error('[digest] backlog failed:', error))
  }

  // New mail shows whether the AI answers again, so that one that still refuses hears of nothing else.
  const mayCatchUpAgain = () => backlog === 'done' && Date.now() >= caughtUpAt + CATCH_UP_INTERVAL_MS
  const catchUpAgain = async (freshIds: readonly string[]) => {
    if (!mayCatchUpAgain()) return
    await digestsSettled()
    const insights = await db.insights.bulkGet([...freshIds])
    if (!mayCatchUpAgain() || !insights.some((insight) => insight?.source === 'claude')) return
    backlog = 'due'
    catchUp()
  }

  const stopWatching = useApp.subscribe(catchUp)
  const stopListening = onInboxSynced((freshIds) => {
    renewQuota()
    if (useApp.getState().prefs.autoDigest) enqueueDigests(freshIds)
    if (backlog === 'before-sync') backlog = 'due'
    catchUp()
    catchUpAgain(freshIds).catch((error: unknown) => console.error('[digest] could not look for a backlog:', error))
  })
  return () => {
    stopWatching()
    stopListening()
  }
}

/** Reads the account again once its quota has been reset. No timer could: one of more than 24 days fires at once. */
function quotaRenewer(): () => void {
  let askedAfter: number | undefined
  return () => {
    const { ai, setAi } = useApp.getState()
    const resetsAt = ai?.signedIn ? ai.quota?.resetsAt : undefined
    if (resetsAt === undefined || resetsAt === askedAfter || Date.now() < resetsAt) return
    askedAfter = resetsAt
    getBridge()
      .ai.getAccount()
      .then(setAi, (error: unknown) => console.error('[digest] could not renew the quota:', error))
  }
}
