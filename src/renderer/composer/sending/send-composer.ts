import { hasReplyBlanks } from '../../insights/replies/reply-rules.ts'
import { confirmAction } from '../../kit/confirm.tsx'
import { useUi } from '../../state/ui.ts'
import type { ComposeDraft } from '../compose-draft.ts'
import { isSending, useCompose } from '../compose-store.ts'
import { isAttaching } from '../files/attach-files.ts'
import { checkDraft } from './check-draft.ts'
import { isSendingFromCard, mayHaveLeftAlready } from './left-already.ts'
import { sendDraft } from './send-draft.ts'

/** Sends the open draft. Whatever comes of it, the user is told. */
export async function sendComposer(): Promise<void> {
  const draft = readyDraft()
  if (!draft) return
  if (hasBlanks(draft) || draft.replyDraftId !== undefined) await sendWhenConfirmed(draft)
  else await sendDraft(draft)
}

export function confirmBlanks(): Promise<boolean> {
  return confirmAction('This reply still has blanks in [brackets]. Send it anyway?', 'Send')
}

function hasBlanks({ aiReply, text }: ComposeDraft): boolean {
  return aiReply === true && hasReplyBlanks(text)
}

async function sendWhenConfirmed(draft: ComposeDraft): Promise<void> {
  if (hasBlanks(draft) && !(await confirmBlanks())) return
  const question = 'This reply may have been sent already. Send it anyway?'
  if ((await mayHaveLeftAlready(draft)) && !(await confirmAction(question, 'Send'))) return
  // The window went on meanwhile.
  const asItIsNow = useCompose.getState().draft?.id === draft.id && readyDraft()
  if (asItIsNow) await sendDraft(asItIsNow)
}

/** The open draft, if it can go out as it is; else the user is told why not. */
function readyDraft(): ComposeDraft | null {
  const { draft, ai } = useCompose.getState()
  if (!draft || isSending({ draft })) return null
  if (isSendingFromCard(draft)) return refuse('This reply is being sent already.')
  if (isAttaching()) return refuse('Wait for the attachments to finish loading.')
  if (ai.status === 'streaming') return refuse('Wait for the AI draft to finish, or stop it first.')
  const problem = checkDraft(draft)
  return problem === undefined ? draft : refuse(problem)
}

function refuse(message: string): null {
  useUi.getState().pushToast({ message, tone: 'error' })
  return null
}
