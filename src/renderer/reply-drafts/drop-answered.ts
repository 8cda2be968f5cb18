import { singleFlight } from '../../shared/single-flight.ts'
import { useCompose } from '../composer/compose-store.ts'
import { endAnsweredReply } from '../composer/keep-typed-reply.ts'
import { awaitBriefly } from '../composer/sending/last-look.ts'
import { answerTo } from '../insights/replies/answers.ts'
import { removeUntypedReply } from '../insights/replies/reply-queue.ts'
import { useReplyDrafts } from '../insights/replies/reply-status.ts'
import { syncReplyDrafts } from '../insights/replies/sync/sync-reply-drafts.ts'
import { awaitFolderRoles } from '../mailbox/lookup/spam-or-trash.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import { isEdited, type ReplyDraft } from '../store/reply-draft.ts'
import { listReplyDrafts } from '../store/reply-drafts.ts'
import { syncSentFolders } from '../sync/sync-folders.ts'
import { ifFree } from './reply-holds.ts'

/** Removes the drafts of mail that has its answer, from here or from any other program. Answers how many. */
export function dropAnsweredDrafts(): Promise<number> {
  return run({ rerunIfBusy: true })
}

/** Nobody answers what they have thrown away or reported as spam, unless they have begun to. */
export async function dropUnwantedReplies(mails: readonly MessageRow[]): Promise<void> {
  const messageIds = new Set(mails.map(({ messageId }) => messageId.trim()))
  const unwanted = async () => {
    const letters = [...(await db.drafts.toArray()), useCompose.getState().draft]
    const begun = new Set(letters.map((letter) => letter?.replyDraftId))
    const drafts = await listReplyDrafts(db)
    return drafts.filter((draft) => messageIds.has(draft.messageId) && !isEdited(draft) && !begun.has(draft.id))
  }
  if ((await unwanted()).length === 0) return
  // They may have words by now, typed on another device.
  await syncReplyDrafts()
  for (const { id } of await unwanted()) await ifFree(id, () => removeUntypedReply(id))
}

const run = singleFlight(async (): Promise<number> => {
  if ((await answeredDrafts()).length === 0) return 0
  // One may have words by now, typed on another device, and the letter in Sent tells whom a mark is for.
  await Promise.all([syncReplyDrafts(), awaitBriefly([syncSentFolders()])])
  const answered = await answeredDrafts()
  const { sent } = useReplyDrafts.getState()
  for (const draft of answered) {
    // What was typed on another device is kept there, once that one hears of the answer.
    if (draft.pulled && isEdited(draft) && !sent.has(draft.id)) await db.replyDrafts.delete(draft.id)
    else await endAnsweredReply(draft)
  }
  return answered.length
})

async function answeredDrafts(): Promise<readonly ReplyDraft[]> {
  const drafts = await listReplyDrafts(db)
  if (drafts.length > 0) await awaitFolderRoles()
  const { sent } = useReplyDrafts.getState()
  const answers = await Promise.all(drafts.map((draft) => sent.has(draft.id) || answerTo(draft)))
  return drafts.filter(({ id }, index) => !isTypedIn(id) && (answers[index] === true || answers[index] === 'sent'))
}

/** No card goes from under its writer's hands. Before it is sent, it is looked at once more. */
function isTypedIn(id: string): boolean {
  return document.hasFocus() && document.activeElement?.getAttribute('data-reply') === id
}
