import { emailKey } from '../../shared/email-address.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { ComposeDraft } from '../composer/compose-draft.ts'
import { isEditable, isSending, useCompose } from '../composer/compose-store.ts'
import { openComposer } from '../composer/open-composer.ts'
import { beginAiRun, failAiRun, finishAiRun, isAiRun } from '../composer/writing/ai-run.ts'
import { waitingReplyTo } from '../insights/replies/reply-queue.ts'
import { accountById, useApp } from '../state/app.ts'
import { errorMessage } from '../state/error-message.ts'
import { newId } from '../state/new-id.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { MessageRow, StoredMessage } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import { conversationMembers } from '../sync/conversation-actions.ts'
import { canWriteReply, reportReplyProblem, WRITING_FAILED, writeReply } from './ask-for-reply.ts'
import { ownAddresses } from './own-addresses.ts'
import { editReplyDraftInComposer } from './reply-actions.ts'

/** "Draft a reply": opens the one that waits for this conversation, or else one that the AI writes at once. */
export async function composeReplyNow(mail: MessageRow): Promise<void> {
  const own = ownAddresses()
  const incoming = (await conversationMembers([mail])).find(({ from }) => !own.has(emailKey(from.email)))
  const target = await getFullMessage(db, (incoming ?? mail).id)
  const { accounts } = useApp.getState()
  if (!target) {
    useUi.getState().pushToast({ message: 'This email is no longer here.', tone: 'error' })
    return
  }
  const waiting = await waitingReplyTo(target.messageId, accounts)
  if (waiting) return editReplyDraftInComposer(waiting.id)

  if (!isBlankReplyTo(target, useCompose.getState().draft)) await openComposer('reply', target)
  // The user may have kept what they were writing, and an earlier click may have set the AI to work.
  const composer = useCompose.getState()
  if (!isBlankReplyTo(target, composer.draft) || !isEditable(composer)) return
  useUi.getState().keepOpen(mail.id)
  const account = accountById(accounts, composer.draft?.accountId ?? '')
  if (incoming && account && canWriteReply()) await writeIntoComposer(target, account)
}

function isBlankReplyTo(mail: MessageRow, draft: ComposeDraft | null): boolean {
  return draft?.mode === 'reply' && draft.sourceMailId === mail.id && draft.text.trim() === '' && !isSending({ draft })
}

async function writeIntoComposer(mail: StoredMessage, account: MailAccount): Promise<void> {
  const requestId = newId('reply')
  beginAiRun(requestId)
  try {
    const { text, settings } = await writeReply(mail, account)
    if (!isAiRun(requestId)) return
    const { language, tone } = settings
    useCompose.getState().update({ aiReply: true, language, ...(tone !== 'auto' && { style: tone }) })
    finishAiRun(text)
  } catch (error) {
    if (!isAiRun(requestId)) return
    failAiRun(errorMessage(error, WRITING_FAILED))
    reportReplyProblem(error)
  }
}
