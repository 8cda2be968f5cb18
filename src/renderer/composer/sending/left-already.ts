import { isHandled } from '../../insights/replies/reply-queue.ts'
import { useReplyDrafts } from '../../insights/replies/reply-status.ts'
import { db } from '../../store/database.ts'
import type { ComposeDraft } from '../compose-draft.ts'

// A reply that was opened from the queue keeps its card, on this device and on the others.

export function isSendingFromCard({ replyDraftId }: ComposeDraft): boolean {
  return replyDraftId !== undefined && useReplyDrafts.getState().busy[replyDraftId] === 'sending'
}

/** Whether its card has gone since, or has been tried with an unknown end. */
export async function mayHaveLeftAlready({ id, replyDraftId }: ComposeDraft): Promise<boolean> {
  if (replyDraftId === undefined) return false
  if (useReplyDrafts.getState().sent.has(replyDraftId)) return true
  const otherTries = db.drafts.filter((letter) => letter.id !== id && letter.replyDraftId === replyDraftId)
  return (
    Promise.all([isHandled(replyDraftId), otherTries.count()])
      .then(([handled, tries]) => handled || tries > 0)
      // A database that fails must not keep a letter from leaving: the user decides.
      .catch(() => true)
  )
}
