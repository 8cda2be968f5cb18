import { textToHtml } from '../../kit/html-text.ts'
import { IDLE_AI, useCompose } from '../compose-store.ts'

// One run of the AI in the draft's body. Whatever it draws meanwhile, the editor makes one undo step of it.

const DRAFT_REDRAW_MS = 50

let redraw: ReturnType<typeof setTimeout> | undefined

/** The body is the AI's from now on. */
export function beginAiRun(requestId: string): void {
  const { draft, setAi } = useCompose.getState()
  if (draft) setAi({ ...IDLE_AI, status: 'streaming', requestId, before: { html: draft.html, text: draft.text } })
}

/** False once the run was stopped, replaced or left behind with its draft. */
export function isAiRun(requestId: string): boolean {
  return useCompose.getState().ai.requestId === requestId
}

/** The first piece shows at once; those that follow closely show together. */
export function growAiRun(piece: string): void {
  const { ai, setAi } = useCompose.getState()
  setAi({ streamed: ai.streamed + piece })
  if (redraw !== undefined) return
  drawStreamed()
  redraw = setTimeout(() => {
    redraw = undefined
    drawStreamed()
  }, DRAFT_REDRAW_MS)
}

export function finishAiRun(text: string): void {
  const { replaceBody, update } = useCompose.getState()
  replaceBody(textToHtml(text), text)
  update({ aiAssisted: true })
  endAiRun()
}

/** The body from before the run comes back. */
export function failAiRun(error: string): void {
  const { ai, replaceBody, setAi } = useCompose.getState()
  stopRedraw()
  if (ai.before) replaceBody(ai.before.html, ai.before.text)
  setAi({ ...IDLE_AI, status: 'error', error })
}

/** The body is the user's again, as it was drawn last. */
export function endAiRun(): void {
  stopRedraw()
  useCompose.getState().setAi(IDLE_AI)
}

function drawStreamed(): void {
  const { ai, draft, replaceBody } = useCompose.getState()
  if (ai.status === 'streaming' && ai.streamed !== draft?.text) replaceBody(textToHtml(ai.streamed), ai.streamed)
}

function stopRedraw(): void {
  clearTimeout(redraw)
  redraw = undefined
}
