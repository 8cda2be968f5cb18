import type { SendingState, SendResult } from '../../../bridge/mail.ts'
import { withAsciiDomain } from '../../../shared/email-address.ts'
import { mayHaveArrived } from '../../../shared/send-rules.ts'
import { shownSubject } from '../../../shared/shown-subject.ts'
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
  /** Asked first, while the draft shows as being sent already. Whoever asks the user in turn calls them back. */
  readonly mayLeave?: () => Promise<boolean>
}

/**
 * Sends a draft that `checkDraft` has passed, open or not, and answers whether it has left. Whatever comes of it,
 * the user is told. Until then its stored record bears `sendingSince`.
 */
export async function sendDraft(draft: ComposeDraft, options: SendOptions = {}): Promise<boolean> {
  if (options.mayLeave && !(await askFirst(draft, options.mayLeave, options.keptByCaller))) return false
  noteSending(draft, 'begun')
  const tried = { ...draft, messageId: draft.messageId ?? newMessageId(draft.accountId) }
  storeDraft({ ...tried, sendingSince: Date.now() })
  // What is stored now is what was sent, should the page end before the answer comes.
  await flushDraftPersistence()
  let result: SendResult
  try {
    result = await getBridge().mail.send(sendRequest(tried))
  } catch (error) {
    giveBack(tried, error, options)
    callWriterBack(draft)
    return false
  }
  // The message has left: nothing from here on may look like a failure to send it.
  await leaveReplyQueue(draft)
  forgetDraft(draft.id)
  await flushDraftPersistence()
  toastSent(sentMessage(draft), result)
  if (result.rejected.length > 0) callWriterBack(draft)
  const followUp = Promise.allSettled([followUpSending(draft), fetchSentCopy(draft.accountId)])
  await Promise.race([followUp, new Promise((resolve) => setTimeout(resolve, FOLLOW_UP_GRACE_MS))])
  noteSending(draft, 'done')
  return true
}

async function askFirst(draft: ComposeDraft, mayLeave: () => Promise<boolean>, keptByCaller = false): Promise<boolean> {
  noteSending(draft, 'begun')
  // Still without a Message-ID: should the page end now, the message hasn't left.
  if (!keptByCaller) storeDraft({ ...draft, sendingSince: Date.now() })
  const leaves = await mayLeave().catch((error: unknown) => {
    toastError(error, SEND_FAILED_MESSAGE)
    return false
  })
  if (leaves) return true
  if (!keptByCaller) putBack(draft)
  callWriterBack(draft)
  return false
}

function giveBack(tried: ComposeDraft, error: unknown, { keptByCaller = false }: SendOptions): void {
  const reason = errorMessage(error, SEND_FAILED_MESSAGE)
  const unknown = mayHaveArrived(reason)
  if (keptByCaller && !unknown) {
    forgetDraft(tried.id)
    toastError(error, SEND_FAILED_MESSAGE)
    return
  }
  const isOpen = putBack(tried, unknown ? { maybeSent: true } : {})
  const subject = shortenText(shownSubject(tried.subject), SHOWN_SUBJECT_CHARS)
  const named = unknown ? `“${subject}”: ${reason}` : `“${subject}” was not sent. ${reason}`
  toastError(new UserFacingError(isOpen ? reason : named, { cause: error }))
}

/** Answers whether the draft is still the open one. */
function putBack(tried: ComposeDraft, doubt: Pick<ComposeDraft, 'maybeSent'> = {}): boolean {
  const open = useCompose.getState().draft
  const isOpen = open?.id === tried.id
  // The open one may have followed its mail to another folder meanwhile.
  const { sendingSince: _, ...draft } = { ...(isOpen ? open : tried), ...doubt }
  storeDraft(draft)
  if (!isOpen) openWhenFree(draft)
  return isOpen
}

/** The writer has to see something: a window that was closed meanwhile comes back. */
export function callWriterBack(draft: ComposeDraft): void {
  noteSending(draft, 'trouble')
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
