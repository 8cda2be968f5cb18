/*
 * Builds reply drafts for tests and puts them in the queue, matched to the messages of
 * `makeMessage` by UID.
 */
import { addReplyDraft } from '../insights/replies/reply-queue.ts'
import type { ReplyContent, ReplyDraft } from '../store/reply-draft.ts'

/** A reply to the message that `makeMessage` makes for this UID. */
export function makeReply(uid: number, fields: Partial<ReplyContent> = {}): ReplyContent {
  // Must have the same form as the default there, or the reply answers no message.
  const messageId = `<${uid}@example.org>`
  const ann = { name: 'Ann Lee', email: 'ann@example.org' }
  return {
    ...{ account: 'me@example.org', messageId, references: [messageId], from: ann, to: [ann], cc: [] },
    ...{ subject: `Message ${uid}`, date: uid, snippet: 'Hello', need: 'needed', reason: 'Ann asks.' },
    ...{ text: 'Yes.', createdAt: 1, updatedAt: 1 },
    ...fields
  }
}

export async function queueReply(uid: number, fields: Partial<ReplyContent> = {}): Promise<ReplyDraft> {
  // The queue may decline a reply; throwing spares each test that check.
  const draft = await addReplyDraft(makeReply(uid, fields))
  if (!draft) throw new Error(`Message ${uid} has been dealt with.`)
  return draft
}
