import { createQueuedReply } from '../composer/create-draft.ts'
import { letterOf, openReplyDraft, sendingAccount } from '../composer/open-reply-draft.ts'
import { checkDraft } from '../composer/sending/check-draft.ts'
import { cardAtLastLook } from '../composer/sending/last-look.ts'
import { confirmBlanks } from '../composer/sending/send-composer.ts'
import { sendDraft } from '../composer/sending/send-draft.ts'
import { recordReplyDraftDiscarded } from '../insights/dashboard-activity.ts'
import { removeReplyDraft, rewriteReplyDraftText } from '../insights/replies/reply-queue.ts'
import { hasReplyBlanks } from '../insights/replies/reply-rules.ts'
import { confirmAction } from '../kit/confirm.tsx'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { findByMessageId } from '../store/messages.ts'
import { accountOfDraft, isEdited } from '../store/reply-draft.ts'
import { canWriteReply, reportReplyProblem, writeReply } from './ask-for-reply.ts'
import { freeDraft, ifFree, whileBusy } from './reply-holds.ts'

// During every read and question a second click, the composer or another device may take the draft. So each
// action looks at it once more in the step in which it acts.

/** Answers whether the reply has left. */
export async function sendReplyDraft(id: string): Promise<boolean> {
  const seen = await freeDraft(id)
  const account = seen && sendingAccount(seen)
  if (!seen || !account) return false
  if (seen.text.trim() === '') return refuse('The reply is empty.')
  const edited = letterOf(id)
  if (edited && edited.text !== seen.text && !(await confirmUnchanged())) return false
  if (hasReplyBlanks(seen.text) && !(await confirmBlanks())) return false
  const letter = createQueuedReply(account.id, seen, await findByMessageId(db, account.id, seen.messageId))
  const problem = checkDraft(letter)
  if (problem !== undefined) return refuse(problem)
  const mayLeave = async () => {
    const card = await cardAtLastLook(letter)
    if (!card) return refuse('This reply has been sent or discarded on another device.')
    if (card.text === seen.text) return true
    return refuse('This reply has just been changed on another device. Read it before you send it.')
  }
  const sent = await whileBusy(id, 'sending', () => sendDraft(letter, { keptByCaller: true, mayLeave }))
  return sent ?? false
}

function confirmUnchanged(): Promise<boolean> {
  return confirmAction('Send this reply without your changes?', 'Send', 'They are only in the composer.')
}

export async function discardReplyDraft(id: string): Promise<void> {
  const seen = await freeDraft(id)
  if (!seen) return
  if (isEdited(seen) && !(await confirmAction('Discard this reply?', 'Discard', 'Your changes will be lost.'))) return
  await ifFree(id, async ({ account }) => {
    await removeReplyDraft(id)
    useUi.getState().pushToast({ message: 'Reply discarded' })
    await recordReplyDraftDiscarded({ id, accountEmail: account }).catch(() => {})
  })
}

export async function rewriteReplyDraft(id: string): Promise<void> {
  const seen = await freeDraft(id)
  if (!seen || !canWriteReply()) return
  const account = accountOfDraft(seen, useApp.getState().accounts)
  const mail = account && (await findByMessageId(db, account.id, seen.messageId))
  if (!account || !mail) {
    refuse('The email this reply answers isn’t on this device, so it can’t be written again here.')
    return
  }
  const effect = 'Your changes will be replaced.'
  if (isEdited(seen) && !(await confirmAction('Write this reply again?', 'Write again', effect))) return
  await whileBusy(id, 'writing', async () => {
    const { text, reason } = await writeReply(mail, account)
    await rewriteReplyDraftText(id, text, reason)
  }).catch(reportReplyProblem)
}

/** The queued draft stays until the composer has sent it. */
export async function editReplyDraftInComposer(id: string): Promise<void> {
  await ifFree(id, openReplyDraft)
}

function refuse(message: string): false {
  useUi.getState().pushToast({ message, tone: 'error' })
  return false
}
