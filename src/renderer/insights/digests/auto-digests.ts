import { useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { onInboxSynced } from '../../sync/sync-all.ts'
import { digestBacklog } from './digest-backlog.ts'
import { enqueueDigests } from './digest-queue.ts'

/** Has the mail of every sync digested, and once what an earlier start has left undone. Returns how to stop. */
export function startAutoDigests(): () => void {
  const renewQuota = quotaRenewer()
  let backlog: 'before-sync' | 'due' | 'done' = 'before-sync'

  // Only the AI account tells whether an offline extract is still the best there is, and it may come late.
  const catchUp = () => {
    const { ai, prefs } = useApp.getState()
    if (backlog !== 'due' || ai === null) return
    backlog = 'done'
    if (prefs.autoDigest) digestBacklog().catch((error: unknown) => console.error('[digest] backlog failed:', error))
  }

  const stopWatching = useApp.subscribe(catchUp)
  const stopListening = onInboxSynced((freshIds) => {
    renewQuota()
    if (useApp.getState().prefs.autoDigest) enqueueDigests(freshIds)
    if (backlog === 'before-sync') backlog = 'due'
    catchUp()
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
