import { hasReplyBlanks } from '../../insights/replies/reply-rules.ts'
import { useReplyDrafts } from '../../insights/replies/reply-status.ts'
import { confirmAction } from '../../kit/confirm.tsx'
import { useUi } from '../../state/ui.ts'
import type { ComposeDraft } from '../compose-draft.ts'
import { isSending, useCompose } from '../compose-store.ts'
import { isAttaching } from '../files/attach-files.ts'
import { checkDraft } from './check-draft.ts'
import { cardAtLastLook } from './last-look.ts'
import { callWriterBack, sendDraft } from './send-draft.ts'

/** Sends the open draft. Whatever comes of it, the user is told. */
export async function sendComposer(): Promise<void> {
  const draft = readyDraft()
  if (!draft) return
  if (hasBlanks(draft) && !(await confirmBlanks())) return
  if (draft.missingFiles && !(await confirmMissing(draft.missingFiles))) return
  // The window went on during the question.
  const asItIsNow = useCompose.getState().draft?.id === draft.id && readyDraft()
  if (!asItIsNow) return
  const fromCard = asItIsNow.replyDraftId !== undefined
  await sendDraft(asItIsNow, fromCard ? { mayLeave: () => mayLeaveStill(asItIsNow) } : {})
}

export function confirmBlanks(): Promise<boolean> {
  return confirmAction('This message still has blanks in [brackets]. Send it anyway?', 'Send')
}

function confirmMissing(files: readonly string[]): Promise<boolean> {
  return confirmAction('Send this message without these files?', 'Send', files.join(', '))
}

function hasBlanks({ aiReply, aiAssisted, text }: ComposeDraft): boolean {
  return (aiReply || aiAssisted) === true && hasReplyBlanks(text)
}

async function mayLeaveStill(draft: ComposeDraft): Promise<boolean> {
  // A database that fails must not keep a letter from leaving: the user decides.
  if (await cardAtLastLook(draft).catch(() => undefined)) return true
  callWriterBack(draft)
  return confirmAction('This reply may have been sent already. Send it anyway?', 'Send')
}

/** The open draft, if it can go out as it is; else the user is told why not. */
function readyDraft(): ComposeDraft | null {
  const { draft, ai } = useCompose.getState()
  if (!draft || isSending({ draft })) return null
  if (draft.replyDraftId && useReplyDrafts.getState().busy[draft.replyDraftId] === 'sending')
    return refuse('This reply is being sent already.')
  if (isAttaching()) return refuse('Wait for the attachments to finish loading.')
  if (ai.status === 'streaming') return refuse('Wait for the AI draft to finish, or stop it first.')
  const problem = checkDraft(draft)
  return problem === undefined ? draft : refuse(problem)
}

function refuse(message: string): null {
  useUi.getState().pushToast({ message, tone: 'error' })
  return null
}
