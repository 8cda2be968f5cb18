import { getBridge } from '../../state/bridge.ts'
import { useCompose } from '../compose-store.ts'
import { endAiRun } from './ai-run.ts'

/** Stops the AI that is writing into the body, which keeps what has been written. */
export function cancelAiDraft(): void {
  const { ai } = useCompose.getState()
  if (ai.status !== 'streaming' || ai.requestId === null) return
  getBridge()
    .ai.cancelDraft(ai.requestId)
    .catch((error: unknown) => console.error('[compose] could not cancel the AI draft:', error))
  endAiRun()
}
