import { removeReplyDraft, removeUntypedReply } from '../insights/replies/reply-queue.ts'
import { useReplyDrafts } from '../insights/replies/reply-status.ts'
import { firstName } from '../kit/people.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { findByMessageId } from '../store/messages.ts'
import { accountOfDraft, isEdited, type ReplyDraft } from '../store/reply-draft.ts'
import { useCompose } from './compose-store.ts'
import { createQueuedReply } from './create-draft.ts'
import { toSaved } from './saved-drafts.ts'
import { openWhenFree } from './waiting-drafts.ts'

/** Ends a waiting reply whose mail has its answer, but not what was typed into it. */
export async function endAnsweredReply(reply: ReplyDraft): Promise<void> {
  if (!isEdited(reply)) return removeUntypedReply(reply.id)
  await keepTypedReply(reply)
  await removeReplyDraft(reply.id)
}

/**
 * Makes a message of the composer out of what was typed into a card that goes: it stays until its writer throws it
 * away. As it names its card, it isn't sent without a question.
 */
export async function keepTypedReply(reply: ReplyDraft): Promise<void> {
  const account = accountOfDraft(reply, useApp.getState().accounts)
  if (!account || reply.text.trim() === '' || useReplyDrafts.getState().sent.has(reply.id)) return
  const mail = await findByMessageId(db, account.id, reply.messageId)
  const letter = createQueuedReply(account.id, reply, mail)
  const kept = await db.transaction('rw', db.drafts, async () => {
    const letters = [...(await db.drafts.toArray()), useCompose.getState().draft]
    if (letters.some((other) => other?.replyDraftId === reply.id)) return false
    await db.drafts.put(toSaved(letter))
    return true
  })
  if (!kept) return
  openWhenFree(letter, () => {
    // Whoever reads or types something else goes on with it.
    useCompose.getState().setLayout('minimized')
    const message = `The email from ${firstName(reply.from)} has been dealt with already. What you typed is kept as a draft.`
    useUi.getState().pushToast({ message })
  })
}
