import { emailKey, type MailAddress } from '../../../shared/email-address.ts'
import { deriveThreadId } from '../../../shared/thread-id.ts'
import { hasFolderList, isInSent } from '../../mailbox/folders.ts'
import { db } from '../../store/database.ts'
import { INBOX, messageIdentity } from '../../store/mail-identity.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { isEdited, type ReplyContent } from '../../store/reply-draft.ts'
import { listReplyDrafts } from '../../store/reply-drafts.ts'
import { removeUntypedReply } from './reply-queue.ts'
import { syncReplyDrafts } from './sync/sync-reply-drafts.ts'

/** A mail that waits for an answer, as its card remembers it: no copy of it needs to be here. */
export type Question = Omit<ReplyContent, 'need' | 'reason' | 'text'>

type Letter = Pick<MessageRow, 'inReplyTo' | 'references' | 'to' | 'cc'>

/**
 * Whether the user has answered the mail, from whatever program and mailbox. "unknown" until the folder lists are
 * there: outside Sent, anyone can pose as the user.
 */
export async function answerTo(question: Question): Promise<'sent' | 'none' | 'unknown'> {
  const { messageId } = question
  const [copies, thread] = await Promise.all([
    db.messages.where('messageId').equals(messageId).toArray(),
    // Some programs begin the thread anew with the mail that they answer.
    db.messages.where('threadId').anyOf(deriveThreadId(question), deriveThreadId({ messageId })).toArray()
  ])
  const identity = messageIdentity({ ...question, id: '', accountId: '' })
  const marked = copies.some((copy) => copy.flags.answered && messageIdentity(copy) === identity)
  const answers = thread.filter((row) => isAnswer(row, question))
  if (answers.some(isInSent)) return 'sent'
  // The mark may be for a reply that went to others alone.
  if (marked && !thread.some((row) => isInSent(row) && isSameId(row.inReplyTo, messageId))) return 'sent'
  return answers.some(({ accountId, folder }) => folder !== INBOX && !hasFolderList(accountId)) ? 'unknown' : 'none'
}

/** Ends the waiting replies that the user's letter makes needless. One with typed words goes when Sent has it. */
export async function removeAnsweredBy(letter: Letter): Promise<void> {
  const needless = async () =>
    (await listReplyDrafts(db)).filter((draft) => !isEdited(draft) && isAnswer(letter, draft))
  if ((await needless()).length === 0) return
  // They may have words by now, typed on another device.
  await syncReplyDrafts()
  for (const { id } of await needless()) await removeUntypedReply(id)
}

/** Forwarding, too, may name the mail; so the letter has to go to whoever asked. */
function isAnswer({ inReplyTo, references, to, cc }: Letter, question: Question): boolean {
  const names = (id: string | undefined) => isSameId(id, question.messageId)
  const asking = new Set([question.from, ...question.to].map(({ email }) => emailKey(email)))
  const reaches = (people: readonly MailAddress[]) => people.some(({ email }) => asking.has(emailKey(email)))
  if (names(inReplyTo)) return reaches([...to, ...cc])
  // Whoever answers a person's second mail has answered the first. Words that were typed for the first stay.
  return !isEdited(question) && references.some(names) && reaches(to)
}

function isSameId(id: string | undefined, messageId: string): boolean {
  return id?.trim().toLowerCase() === messageId.trim().toLowerCase()
}
