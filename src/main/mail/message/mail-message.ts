import { createHash } from 'node:crypto'
import { categorize } from '../../../shared/categorize.ts'
import { makeSnippet, snippetOfText } from '../../../shared/html-to-text.ts'
import { MADE_UP_ID_HOST, makeMailId } from '../../../shared/mail-ids.ts'
import { MAX_MESSAGE_ID_CHARS } from '../../../shared/mail-limits.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { deriveThreadId } from '../../../shared/thread-id.ts'
import { trimReferences } from '../../../shared/trim-references.ts'
import { attachmentEntries } from './attachments.ts'
import { bulkMarks } from './bulk-marks.ts'
import { toMailFlags } from './flags.ts'
import { findInvite } from './invitation.ts'
import { hasText, readableText, toMailBody } from './mail-body.ts'
import type { ParsedMessage } from './parse-source.ts'
import { rawHeader } from './raw-header.ts'

/** What is known of a message besides its source. */
export interface MessageContext {
  readonly accountId: string
  readonly folder: string
  readonly uid: number
  readonly uidValidity: number
  /** The names of its IMAP flags. */
  readonly flags: readonly string[]
  /** The account's address, by which an invitation names the user. */
  readonly selfEmail: string
  /** When the server received it, in epoch milliseconds. */
  readonly internalDate?: number
  readonly gmailLabelIds?: readonly string[]
  /** For a message without an id of its own; otherwise one is made of its contents. */
  readonly fallbackMessageId?: string
}

const MAX_STORED_REFERENCES = 100
/** No clock or time zone is so far off. Mail dated later would stay on top of the list. */
const MAX_DATE_LEAD_MS = 24 * 60 * 60_000
/** Clocks that were never set begin in 1970 or 1980. Mail dated so would lie unseen below all other. */
const EARLIEST_DATE = Date.UTC(1981, 0)

/** Turns a parsed message, however odd, into the record that everything else works with. */
export function toMailMessage(message: ParsedMessage, context: MessageContext): MailMessage {
  const { accountId, folder, uid, uidValidity, selfEmail, gmailLabelIds } = context
  const id = makeMailId(accountId, folder, uidValidity, uid)
  const messageId = message.messageId || context.fallbackMessageId || madeUpMessageId(message)
  const inReplyTo = firstMessageId(message.inReplyTo)
  const references = trimReferences(message.references, MAX_STORED_REFERENCES)

  const { subject, to, cc, replyTo } = message
  const from = message.from[0] ?? { email: '' }
  const body = toMailBody(message)
  const text = readableText(message)
  const calendar = findInvite(message, selfEmail)
  const hasListUnsubscribe = rawHeader(message, 'List-Unsubscribe') !== undefined
  const bulk = bulkMarks(message)
  const receivedAt = Number.isFinite(context.internalDate) ? context.internalDate : undefined

  return {
    id,
    accountId,
    folder,
    uid,
    uidValidity,
    messageId,
    threadId: deriveThreadId({ messageId, references, ...(inReplyTo && { inReplyTo }) }),
    ...(inReplyTo && { inReplyTo }),
    references,
    subject,
    from,
    to,
    cc,
    replyTo,
    date: sentAt(message, receivedAt ?? Date.now()),
    ...(receivedAt !== undefined && { receivedAt }),
    snippet: hasText(message) ? makeSnippet(message) : snippetOfText(text),
    ...body,
    flags: toMailFlags(context.flags),
    category: categorize({
      from,
      subject,
      to,
      cc,
      text,
      hasListUnsubscribe,
      hasCalendarInvite: calendar !== undefined,
      ...(bulk && { bulk }),
      ...(gmailLabelIds && { gmailLabelIds })
    }),
    labels: [],
    attachments: attachmentEntries(message).map(({ meta }) => meta),
    ...(calendar && { calendar }),
    hasListUnsubscribe,
    ...(bulk && { bulk })
  }
}

/** The same wherever the message lies, and without a word of that place: answers carry it to other people. */
function madeUpMessageId({ headerLines, text }: ParsedMessage): string {
  // Mail from scripts may differ in nothing but its text.
  const content = [...headerLines.map(({ line }) => line), text].join('\n')
  return `<${createHash('sha256').update(content).digest('hex').slice(0, 32)}@${MADE_UP_ID_HOST}>`
}

/** The first id in angle brackets; some mailers write words around it, others leave the brackets out. */
function firstMessageId(header: string): string {
  const end = header.indexOf('>')
  const start = header.lastIndexOf('<', end)
  const id = start !== -1 && end - start > 1 ? header.slice(start, end + 1) : header
  return id.length <= MAX_MESSAGE_ID_CHARS ? id : ''
}

/** Read from the header itself: for a date that can't be read, the parser answers with the present time. */
function sentAt(message: ParsedMessage, receivedAt: number): number {
  const date = Date.parse(rawHeader(message, 'Date') ?? '')
  return date >= EARLIEST_DATE && date <= receivedAt + MAX_DATE_LEAD_MS ? date : receivedAt
}
