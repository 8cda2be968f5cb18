import { useApp } from '../state/app.ts'
import { db } from '../store/database.ts'
import { aiIdentity } from './ai-access.ts'
import { fieldsOf } from './stored-values.ts'

const FAILURES_KEY = 'failed-digests'
const ASK_AGAIN_AFTER_MS = 24 * 60 * 60_000

export function rememberFailure(key: string): Promise<unknown> {
  return db.transaction('rw', db.prefs, async () => {
    const failedAt = (await recentFailures()).set(key, Date.now())
    await db.prefs.put({ key: FAILURES_KEY, value: { ai: currentAi(), failedAt } })
  })
}

/**
 * What this AI has lately failed at, and when: digests by their mail's id, replies by their own. Each try is billed, and
 * the next would end alike. Another key or model starts anew.
 */
export async function recentFailures(): Promise<Map<string, number>> {
  const { ai, failedAt } = fieldsOf((await db.prefs.get(FAILURES_KEY))?.value)
  const known: Iterable<[string, number]> = ai === currentAi() && failedAt instanceof Map ? failedAt : []
  return new Map(Array.from(known).filter(([, time]) => Date.now() < time + ASK_AGAIN_AFTER_MS))
}

function currentAi(): string | null {
  return aiIdentity(useApp.getState().ai)
}
