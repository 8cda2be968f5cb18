import type { SendingState, SendResult } from '../../../bridge/mail.ts'
import { withAsciiDomain } from '../../../shared/email-address.ts'
import { mayHaveArrived } from '../../../shared/send-rules.ts'
import { shortenText } from '../../../shared/text.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { firstName, parseAddressList } from '../../kit/people.ts'
import { accountById, useApp } from '../../state/app.ts'
import { getBridge } from '../../state/bridge.ts'
import { errorMessage } from '../../state/error-message.ts'
import { newId } from '../../state/new-id.ts'
import { toastError } from '../../state/toast-error.ts'
import type { ComposeDraft, ComposeMode } from '../compose-draft.ts'
import { useCompose } from '../compose-store.ts'
import { flushDraftPersistence, forgetDraft, storeDraft } from '../draft-persistence.ts'
import { openWhenFree } from '../waiting-drafts.ts'
import { fetchSentCopy, followUpSending, leaveReplyQueue } from './after-sending.ts'
import { sendRequest } from './send-request.ts'
import { toastSent } from './toast-sent.ts'

/** How long a program that was told to quit stays for the Sent copy and the "answered" mark. */
const FOLLOW_UP_GRACE_MS = 8000
const SHOWN_SUBJECT_CHARS = 60
const SEND_FAILED_MESSAGE = 'Sending failed.'

interface SendOptions {
  /** The caller keeps the text itself: a draft that certainly didn't leave needn't open in the composer. */
  readonly keptByCaller?: boolean
}

/**
 * Sends a draft that `checkDraft` has passed, open or not, and answers whether it has left. Whatever comes of it,
 * the user is told. Until then its stored record bears `sendingSince`.
 */
export async function sendDraft(draft: ComposeDraft, options: SendOptions = {}): Promise<boolean> {
  const tried = { ...draft, messageId: draft.messageId ?? newMessageId(draft.accountId) }
  noteSending(draft, 'begun')
  storeDraft({ ...tried, sendingSince: Date.now() })
  // What is stored now is what was sent, should the page end before the answer comes.
  await flushDraftPersistence()
  let result: SendResult
  try {
    result = await getBridge().mail.send(sendRequest(tried))
  } catch (error) {
    giveBack(tried, error, options)
    noteSending(draft, 'trouble')
    return false
  }
  // The message has left: nothing from here on may look like a failure to send it.
  await leaveReplyQueue(draft)
  forgetDraft(draft.id)
  await flushDraftPersistence()
  toastSent(sentMessage(draft), result)
  if (result.rejected.length > 0) noteSending(draft, 'trouble')
  const followUp = Promise.allSettled([followUpSending(draft), fetchSentCopy(draft.accountId)])
  await Promise.race([followUp, new Promise((resolve) => setTimeout(resolve, FOLLOW_UP_GRACE_MS))])
  noteSending(draft, 'done')
  return true
}

function giveBack(tried: ComposeDraft, error: unknown, { keptByCaller = false }: SendOptions): void {
  const reason = errorMessage(error, SEND_FAILED_MESSAGE)
  const unknown = mayHaveArrived(reason)
  const open = useCompose.getState().draft
  const isOpen = open?.id === tried.id
  // The open one may have followed its mail to another folder meanwhile.
  const { sendingSince: _, ...draft } = { ...(isOpen ? open : tried), ...(unknown && { maybeSent: true as const }) }
  if (keptByCaller && !unknown) {
    forgetDraft(draft.id)
    toastError(error, SEND_FAILED_MESSAGE)
    return
  }
  storeDraft(draft)
  if (!isOpen) openWhenFree(draft)
  const subject = shortenText(draft.subject.trim() || '(no subject)', SHOWN_SUBJECT_CHARS)
  const named = unknown ? `“${subject}”: ${reason}` : `“${subject}” was not sent. ${reason}`
  toastError(new UserFacingError(isOpen ? reason : named, { cause: error }))
}

function noteSending({ id }: ComposeDraft, state: SendingState): void {
  getBridge()
    .mail.noteSending(id, state)
    .catch((error: unknown) => console.error('[compose] could not tell how sending stands:', error))
}

/** At the sender's domain, in the ASCII form that a header needs. */
function newMessageId(accountId: string): string {
  const email = withAsciiDomain(accountById(useApp.getState().accounts, accountId)?.email ?? '')
  return `<${newId()}@${/@([\w.-]+)$/.exec(email)?.[1] ?? 'localhost'}>`
}

const SENT: Readonly<Record<ComposeMode, string>> = {
  new: 'Message sent to',
  reply: 'Reply sent to',
  forward: 'Forwarded to'
}

function sentMessage({ mode, to }: ComposeDraft): string {
  const [first] = parseAddressList(to).addresses
  return first ? `${SENT[mode]} ${firstName(first)}` : ''
}
