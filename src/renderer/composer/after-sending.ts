import { recordAiReplySent, recordReplyDraftSent } from '../insights/dashboard-activity.ts'
import { removeReplyDraft, removeReplyDraftFor } from '../insights/reply-queue.ts'
import { accountById, useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import { markAnswered } from '../sync/set-flags.ts'
import { syncSentFolder } from '../sync/sync-folders.ts'
import type { ComposeDraft } from './compose-draft.ts'

/** Some servers take a while to file the copy. */
const SENT_RESYNC_MS = 8000

/** Fetches the copy of what was sent, so that it shows in its conversation. */
export function fetchSentCopy(accountId: string): void {
  void syncSentFolder(accountId)
  setTimeout(() => void syncSentFolder(accountId), SENT_RESYNC_MS)
}

/** The copy is filed after the message has left, so its refusal comes by itself. */
export function listenForRefusedCopies(): () => void {
  return getBridge().mail.onSentCopyRefused(() =>
    useUi.getState().pushToast({ message: 'Sent, but no copy could be saved in Sent.', tone: 'error' })
  )
}

/** What a sent message changes elsewhere. It has left, so what fails here is only logged. */
export async function followUpSending(draft: ComposeDraft): Promise<void> {
  try {
    const answered = await answeredRow(draft)
    if (answered) await markAnswered(answered)
    await endWaitingReply(draft, answered)
  } catch (error) {
    console.error('[compose] could not clear the reply draft:', error)
  }
}

async function answeredRow({ mode, sourceMailId }: ComposeDraft): Promise<MessageRow | undefined> {
  return mode === 'reply' && sourceMailId !== undefined ? db.messages.get(sourceMailId) : undefined
}

/** A mail that has been answered needs none of the replies that wait for it. */
async function endWaitingReply(draft: ComposeDraft, answered: MessageRow | undefined): Promise<void> {
  const { id, accountId, replyDraftId, aiAssisted, aiReply } = draft
  const account = accountById(useApp.getState().accounts, accountId)
  const sender = { accountId, ...(account && { accountEmail: account.email }) }
  const steps: Promise<void>[] = []
  if (replyDraftId !== undefined) steps.push(removeReplyDraft(replyDraftId))
  if (answered && account) steps.push(removeReplyDraftFor(account.email, answered.messageId))
  if (replyDraftId !== undefined) steps.push(recordReplyDraftSent({ id: replyDraftId, ...sender }))
  else if (aiAssisted || aiReply) steps.push(recordAiReplySent({ id, ...sender }))
  await Promise.all(steps)
}
