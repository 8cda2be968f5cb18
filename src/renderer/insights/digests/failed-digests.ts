import { useApp } from '../../state/app.ts'
import { db } from '../../store/database.ts'
import { aiIdentity } from '../ai-access.ts'
import { fieldsOf } from '../stored-values.ts'

const FAILURES_KEY = 'failed-digests'
const ASK_AGAIN_AFTER_MS = 24 * 60 * 60_000

/** Whether this AI has lately failed at this very mail. Each try is billed, and the next would end alike. */
export async function hasFailedDigest(mailId: string): Promise<boolean> {
  return (await recentFailures()).has(mailId)
}

export function rememberFailedDigest(mailId: string): Promise<unknown> {
  return db.transaction('rw', db.prefs, async () => {
    const failedAt = (await recentFailures()).set(mailId, Date.now())
    await db.prefs.put({ key: FAILURES_KEY, value: { ai: currentAi(), failedAt } })
  })
}

/** When the digest of each mail failed. Another key or model starts anew. */
async function recentFailures(): Promise<Map<string, number>> {
  const { ai, failedAt } = fieldsOf((await db.prefs.get(FAILURES_KEY))?.value)
  const known: Iterable<[string, number]> = ai === currentAi() && failedAt instanceof Map ? failedAt : []
  return new Map(Array.from(known).filter(([, time]) => Date.now() < time + ASK_AGAIN_AFTER_MS))
}

function currentAi(): string | null {
  return aiIdentity(useApp.getState().ai)
}
