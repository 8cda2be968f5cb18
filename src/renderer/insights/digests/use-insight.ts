import { db } from '../../store/database.ts'
import type { StoredInsight } from '../../store/insight-row.ts'
import { useLiveQuery } from '../../store/use-live-query.ts'

/** What is known about a mail: null when that is nothing, and no answer while it is read. */
export function useInsight(mailId: string): StoredInsight | null | undefined {
  return useLiveQuery(`insight ${mailId}`, async () => (await db.insights.get(mailId)) ?? null)
}
