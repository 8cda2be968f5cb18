import type { Insight } from '../../shared/insight.ts'
import type { DigestStatus } from '../insights/digests/digest-queue.ts'
import { needsDigest } from '../insights/digests/needs-digest.ts'

export type SummaryState = 'missing' | 'loading' | 'ready'

/** What the summary card shows. `undefined` stands for an insight that is still being read. */
export function summaryState(insight: Insight | null | undefined, status: DigestStatus): SummaryState {
  if (status === 'regenerating') return 'loading'
  if (insight === undefined || !needsDigest(insight)) return 'ready'
  return status === 'digesting' ? 'loading' : 'missing'
}
