import { serverSaid } from '../../../shared/server-said.ts'
import { recordAiReplySent, recordReplyDraftSent } from '../../insights/dashboard-activity.ts'
import { removeReplyDraft, removeReplyDraftFor } from '../../insights/replies/reply-queue.ts'
import { useReplyDrafts } from '../../insights/replies/reply-status.ts'
import { accountById, useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { useUi } from '../../state/ui.ts'
import { findAnsweredMail } from '../../store/answered-mail.ts'
import { db } from '../../store/database.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { markAnswered } from '../../sync/set-flags.ts'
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
  const { mode, sourceMailId, inReplyTo } = draft
  try {
    const answered = mode === 'reply' ? await findAnsweredMail(db, sourceMailId, inReplyTo) : undefined
    await Promise.all([mode === 'reply' && markOriginal(draft, answered), endWaitingReply(draft, answered)])
  } catch (error) {
    logFailure(error)
  }
}

/** A mail that a move has taken away may have a new number already, in a folder that isn't stored here. */
async function markOriginal(draft: ComposeDraft, answered: MessageRow | undefined): Promise<void> {
  const { sourceMailId, inReplyTo } = draft
  const source = useApp.getState().accounts.find(({ id }) => sourceMailId?.startsWith(`${id}:`))
  const accountId = source?.id ?? answered?.accountId ?? draft.accountId
  const inPlace = answered?.accountId === accountId && (await db.messages.get(answered.id)) !== undefined
  if (answered) await markAnswered(answered)
  if (!inPlace && inReplyTo) await getBridge().mail.markAnswered(accountId, inReplyTo)
}

/** A mail that has been answered needs none of the replies that wait for it. */
async function endWaitingReply(draft: ComposeDraft, answered: MessageRow | undefined): Promise<void> {
  const { id, accountId, replyDraftId, aiAssisted, aiReply } = draft
  const account = accountById(useApp.getState().accounts, accountId)
  const sender = { accountId, ...(account && { accountEmail: account.email }) }
  const steps: Promise<void>[] = []
  if (answered && account) steps.push(removeReplyDraftFor(account.email, answered.messageId))
  if (replyDraftId !== undefined) steps.push(recordReplyDraftSent({ id: replyDraftId, ...sender }))
  else if (aiAssisted || aiReply) steps.push(recordAiReplySent({ id, ...sender }))
  await Promise.all(steps)
}

function logFailure(error: unknown): void {
  console.error('[compose] could not clear the reply draft:', error)
}
