import type { SendResult } from '../../bridge/mail.ts'
import {
  MAX_COMPOSE_ATTACHMENT_BYTES,
  MAX_COMPOSE_ATTACHMENTS,
  TOO_LARGE_TOTAL_MESSAGE,
  TOO_MANY_FILES_MESSAGE
} from '../../shared/attachment-limits.ts'
import { hasReplyBlanks } from '../insights/reply-rules.ts'
import { confirmAction } from '../kit/confirm.tsx'
import { firstName, parseAddressList } from '../kit/people.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { fetchSentCopy, followUpSending } from './after-sending.ts'
import { isAttaching } from './attach-files.ts'
import type { ComposeDraft, ComposeMode } from './compose-draft.ts'
import { useCompose } from './compose-store.ts'
import { flushDraftPersistence, forgetSavedDraft } from './draft-persistence.ts'
import { attachmentBytes } from './pick-within-limits.ts'
import { type SendRecipients, sendRequest } from './send-request.ts'
import { toastSent } from './toast-sent.ts'

interface ReadyDraft {
  readonly draft: ComposeDraft
  readonly recipients: SendRecipients
}

/** Sends the open draft. Whatever comes of it, the user is told. */
export async function sendComposer(): Promise<void> {
  const ready = await readyDraft()
  if (!ready) return
  const { draft, recipients } = ready
  useCompose.getState().setSending(true)
  // What is stored now is what was sent, should the page end before the answer comes.
  await flushDraftPersistence()
  let result: SendResult
  try {
    result = await getBridge().mail.send(sendRequest(draft, recipients))
  } catch (error) {
    if (isOpen(draft)) useCompose.getState().setSending(false)
    toastError(error, 'Sending failed.')
    return
  }
  // The message has left: nothing from here on may look like a failure to send it.
  fetchSentCopy(draft.accountId)
  if (isOpen(draft)) useCompose.getState().close()
  else forgetSavedDraft(draft.id)
  await flushDraftPersistence()
  toastSent(sentMessage(draft.mode, recipients), result)
  await followUpSending(draft)
}

/** The user may have opened another draft meanwhile. */
function isOpen({ id }: ComposeDraft): boolean {
  return useCompose.getState().draft?.id === id
}

/** The draft, if it can go out as it is; else the user is told why not. */
async function readyDraft(): Promise<ReadyDraft | null> {
  const ready = checkDraft()
  if (!ready) return null
  const { draft } = ready
  if (!draft.aiReply || !hasReplyBlanks(draft.text)) return withinLimits(ready)
  const confirmed = await confirmAction('This reply still has blanks in [brackets]. Send it anyway?', 'Send')
  if (!confirmed || !isOpen(draft)) return null
  const asItIsNow = checkDraft()
  return asItIsNow && withinLimits(asItIsNow)
}

function checkDraft(): ReadyDraft | null {
  const { draft, sending, ai } = useCompose.getState()
  if (!draft || sending) return null
  if (isAttaching()) return refuse('Wait for the attachments to finish loading.')
  if (ai.status === 'streaming') return refuse('Wait for the AI draft to finish, or stop it first.')
  const to = parseAddressList(draft.to)
  const cc = parseAddressList(draft.cc)
  const bcc = parseAddressList(draft.bcc)
  const invalid = [...to.invalid, ...cc.invalid, ...bcc.invalid][0]
  if (invalid !== undefined) return refuse(`Invalid address: ${invalid}`)
  if (to.addresses.length === 0) return refuse('Add at least one recipient.')
  const isEmpty = draft.text.trim() === '' && draft.attachments.length === 0
  if (isEmpty && draft.mode !== 'forward') return refuse('The message is empty.')
  return { draft, recipients: { to: to.addresses, cc: cc.addresses, bcc: bcc.addresses } }
}

function withinLimits(ready: ReadyDraft): ReadyDraft | null {
  const { attachments } = ready.draft
  if (attachments.length > MAX_COMPOSE_ATTACHMENTS) return refuse(TOO_MANY_FILES_MESSAGE)
  if (attachmentBytes(attachments) > MAX_COMPOSE_ATTACHMENT_BYTES) return refuse(TOO_LARGE_TOTAL_MESSAGE)
  return ready
}

function refuse(message: string): null {
  useUi.getState().pushToast({ message, tone: 'error' })
  return null
}

const SENT: Readonly<Record<ComposeMode, string>> = {
  new: 'Message sent to',
  reply: 'Reply sent to',
  forward: 'Forwarded to'
}

function sentMessage(mode: ComposeMode, { to: [first] }: SendRecipients): string {
  return first ? `${SENT[mode]} ${firstName(first)}` : ''
}
