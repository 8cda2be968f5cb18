import type { Insight } from '../../../shared/insight.ts'
import { useApp } from '../../state/app.ts'
import { canUseAi } from '../ai-access.ts'

/** Whether a mail still waits for its summary. The offline extract only stands in while AI can't be used. */
export function needsDigest(insight: Pick<Insight, 'source'> | null | undefined): boolean {
  return !insight || (insight.source === 'heuristic' && canUseAi(useApp.getState().ai))
}
