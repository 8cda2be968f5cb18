import { recordAiReplySent, recordReplyDraftSent } from '../insights/dashboard-activity.ts'
import { removeReplyDraft, removeReplyDraftFor } from '../insights/reply-queue.ts'
import { accountById, useApp } from '../state/app.ts'
import { db } from '../store/database.ts'
import type { ComposeDraft } from './compose-draft.ts'

/** What a sent message changes elsewhere. It has left, so whatever fails here is only logged. */
export async function followUpSending(draft: ComposeDraft): Promise<void> {
  try {
    const answered =
      draft.mode === 'reply' && draft.sourceMailId !== undefined ? await db.messages.get(draft.sourceMailId) : undefined
    await endWaitingReply(draft, answered?.messageId)
  } catch (error) {
    console.error('[compose] could not clear the reply draft:', error)
  }
}

/** A mail that has been answered needs none of the replies that wait for it. */
async function endWaitingReply(draft: ComposeDraft, answeredId: string | undefined): Promise<void> {
  const { id, accountId, replyDraftId } = draft
  const account = accountById(useApp.getState().accounts, accountId)
  const sender = { accountId, ...(account && { accountEmail: account.email }) }
  await Promise.all([
    replyDraftId !== undefined && removeReplyDraft(replyDraftId),
    account && answeredId !== undefined && removeReplyDraftFor(account.email, answeredId),
    replyDraftId !== undefined
      ? recordReplyDraftSent({ id: replyDraftId, ...sender })
      : (draft.aiAssisted || draft.aiReply) && recordAiReplySent({ id, ...sender })
  ])
}
