import { serverSaid } from '../../../shared/server-said.ts'
import { recordAiReplySent, recordReplyDraftSent } from '../../insights/dashboard-activity.ts'
import { removeAnsweredBy } from '../../insights/replies/answers.ts'
import { removeReplyDraft } from '../../insights/replies/reply-queue.ts'
import { useReplyDrafts } from '../../insights/replies/reply-status.ts'
import { parseAddressList } from '../../kit/people.ts'
import { accountById, useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { useUi } from '../../state/ui.ts'
import { findAnsweredMail } from '../../store/answered-mail.ts'
import { db } from '../../store/database.ts'
import { markAnswered, markAnsweredSomewhere } from '../../sync/answered-marks.ts'
import { syncSentFolder } from '../../sync/sync-folders.ts'
import type { ComposeDraft } from '../compose-draft.ts'

/** Some servers take a while to file the copy. */
const SENT_RESYNC_MS = 8000

/** Fetches the copy of what was sent, so that it shows in its conversation. */
export async function fetchSentCopy(accountId: string): Promise<void> {
  setTimeout(() => void syncSentFolder(accountId), SENT_RESYNC_MS)
  await syncSentFolder(accountId)
}

/** The copy is filed after the message has left, so its refusal comes by itself. */
export function listenForRefusedCopies(): () => void {
  return getBridge().mail.onSentCopyRefused((reason) => {
    const message = `Sent, but no copy could be saved in Sent.${serverSaid(reason)}`
    useUi.getState().pushToast({ message, tone: 'error', stays: true })
  })
}

// The message has left, so what fails from here on is only logged.

/** Comes before all else: a reply that has left must never be offered again. */
export async function leaveReplyQueue({ replyDraftId }: ComposeDraft): Promise<void> {
  if (replyDraftId === undefined) return
  useReplyDrafts.getState().markSent(replyDraftId)
  await removeReplyDraft(replyDraftId).catch(logFailure)
}

/** What a sent message changes elsewhere. */
export async function followUpSending(draft: ComposeDraft): Promise<void> {
  try {
    await Promise.all([draft.mode === 'reply' && markOriginal(draft), endWaitingReplies(draft)])
  } catch (error) {
    logFailure(error)
  }
}

/** A mail that a move has taken away may have a new number already, in a folder that isn't stored here. */
async function markOriginal({ accountId: sentFrom, sourceMailId, inReplyTo }: ComposeDraft): Promise<void> {
  const answered = await findAnsweredMail(db, sourceMailId, inReplyTo)
  const source = useApp.getState().accounts.find(({ id }) => sourceMailId?.startsWith(`${id}:`))
  const accountId = source?.id ?? answered?.accountId ?? sentFrom
  const inPlace = answered?.accountId === accountId && (await db.messages.get(answered.id)) !== undefined
  if (answered) await markAnswered(answered)
  if (!inPlace && inReplyTo) await markAnsweredSomewhere(accountId, inReplyTo)
}

/** The mail needs none of the other replies that wait for it, in this mailbox or another that got it, too. */
async function endWaitingReplies(draft: ComposeDraft): Promise<void> {
  const { id, accountId, replyDraftId, aiAssisted, aiReply, inReplyTo, references = [], to, cc } = draft
  const account = accountById(useApp.getState().accounts, accountId)
  const sender = { accountId, ...(account && { accountEmail: account.email }) }
  const people = { to: parseAddressList(to).addresses, cc: parseAddressList(cc).addresses }
  const steps = [removeAnsweredBy({ ...(inReplyTo && { inReplyTo }), references, ...people })]
  if (replyDraftId !== undefined) steps.push(recordReplyDraftSent({ id: replyDraftId, ...sender }))
  else if (aiAssisted || aiReply) steps.push(recordAiReplySent({ id, ...sender }))
  await Promise.all(steps)
}

function logFailure(error: unknown): void {
  console.error('[compose] could not clear the reply draft:', error)
}
