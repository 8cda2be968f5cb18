import { hasReplyBlanks } from '../insights/reply-rules.ts'
import { confirmAction } from '../kit/confirm.tsx'
import { useUi } from '../state/ui.ts'
import { isAttaching } from './attach-files.ts'
import { checkDraft } from './check-draft.ts'
import type { ComposeDraft } from './compose-draft.ts'
import { isSending, useCompose } from './compose-store.ts'
import { sendDraft } from './send-draft.ts'

/** Sends the open draft. Whatever comes of it, the user is told. */
export async function sendComposer(): Promise<void> {
  const draft = readyDraft()
  if (!draft) return
  if (draft.aiReply && hasReplyBlanks(draft.text)) await sendWhenConfirmed(draft.id)
  else await sendDraft(draft)
}

export function confirmBlanks(): Promise<boolean> {
  return confirmAction('This reply still has blanks in [brackets]. Send it anyway?', 'Send')
}

async function sendWhenConfirmed(draftId: string): Promise<void> {
  const confirmed = await confirmBlanks()
  // The window went on meanwhile.
  const asItIsNow = confirmed && useCompose.getState().draft?.id === draftId && readyDraft()
  if (asItIsNow) await sendDraft(asItIsNow)
}

/** The open draft, if it can go out as it is; else the user is told why not. */
function readyDraft(): ComposeDraft | null {
  const { draft, ai } = useCompose.getState()
  if (!draft || isSending({ draft })) return null
  if (isAttaching()) return refuse('Wait for the attachments to finish loading.')
  if (ai.status === 'streaming') return refuse('Wait for the AI draft to finish, or stop it first.')
  const problem = checkDraft(draft)
  return problem === undefined ? draft : refuse(problem)
}

function refuse(message: string): null {
  useUi.getState().pushToast({ message, tone: 'error' })
  return null
}
