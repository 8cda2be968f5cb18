import { textToHtml } from '../../kit/html-text.ts'
import { IDLE_AI, useCompose } from '../compose-store.ts'

// One run of the AI in the draft's body. Whatever it draws meanwhile, the editor makes one undo step of it.

const DRAFT_REDRAW_MS = 50

let redraw: ReturnType<typeof setTimeout> | undefined

/** The body is the AI's from now on. */
export function beginAiRun(requestId: string, { told = '', signature = '' } = {}): void {
  const { draft, setAi } = useCompose.getState()
  if (!draft) return
  const before = { html: draft.html, text: draft.text }
  setAi({ ...IDLE_AI, status: 'streaming', requestId, before, told, signature })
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
  const body = withSignature(text)
  replaceBody(textToHtml(body), body)
  update({ aiAssisted: true })
  endAiRun()
}

/** The body from before the run comes back, and the instruction with it, so that trying again is one key. */
export function failAiRun(error: string): void {
  const { ai, instruction, replaceBody, setAi, setInstruction } = useCompose.getState()
  stopRedraw()
  setInstruction(instruction || ai.told)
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
  const body = withSignature(ai.streamed)
  if (ai.status === 'streaming' && body !== draft?.text) replaceBody(textToHtml(body), body)
}

function withSignature(written: string): string {
  const { signature } = useCompose.getState().ai
  return signature === '' ? written : `${written}\n\n${signature}`
}

function stopRedraw(): void {
  clearTimeout(redraw)
  redraw = undefined
}
