import type { SmartLabel } from '../../../shared/insight.ts'
import { db } from '../../store/database.ts'
import { useLiveQuery } from '../../store/use-live-query.ts'

/** The user's smart labels in the order of their ids, once they are read. */
export function useLabels(): readonly SmartLabel[] | undefined {
  return useLiveQuery('labels', () => db.labels.toArray())
}
