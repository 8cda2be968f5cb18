import { buffer } from 'node:stream/consumers'
import type { AttachmentCommon, AttachmentStream, HeaderLines, MessageText } from 'mailparser'
import type { MailAddress } from '../../../shared/email-address.ts'
import { splitMessageIds } from '../../../shared/mail-ids.ts'
import { MAX_BODY_CHARS, MAX_MESSAGE_ID_CHARS } from '../../../shared/mail-limits.ts'
import { cutText } from '../../../shared/text.ts'
import { mailAddresses, senders } from './addresses.ts'
import { headerText } from './header-text.ts'
import { MessageParser } from './message-parser.ts'

/** A subject may fill a megabyte, and then the window. With "Re:" before it, this much can still be sent. */
const MAX_SUBJECT_CHARS = 900

/** The headers of an attached mail are looked for its subject no further. */
const MAX_HEAD_CHARS = 64 * 1024

/** What a message holds. Whatever it lacks is empty. */
export interface ParsedMessage {
  /** All headers as they were sent. */
  readonly headerLines: HeaderLines
  readonly messageId: string
  readonly inReplyTo: string
  readonly references: readonly string[]
  readonly subject: string
  readonly from: readonly MailAddress[]
  readonly to: readonly MailAddress[]
  readonly cc: readonly MailAddress[]
  readonly replyTo: readonly MailAddress[]
  readonly html: string
  /**
   * Empty, too, when a part came as HTML alone: the rest, often just the footer of a mailing list, must not
   * pass for the mail.
   */
  readonly text: string
  readonly attachments: readonly ParsedAttachment[]
}

export interface ParsedAttachment extends AttachmentCommon {
  readonly content: Uint8Array
  readonly checksum?: string
}

/** Parses one message, letting go of the thread on the way. Links to its images stay as they are. */
export function parseSource(source: Uint8Array): Promise<ParsedMessage> {
  return new Promise((resolve, reject) => {
    const parser = new MessageParser(MAX_BODY_CHARS, source)
    // Listened to for good: a parser that failed may fail again, and leave an attachment open for ever.
    parser.on('error', reject)
    collect(parser).then(resolve, reject)
    parser.end(source)
  })
}

async function collect(parser: MessageParser): Promise<ParsedMessage> {
  const attachments: ParsedAttachment[] = []
  let body: Partial<MessageText> = {}
  for await (const part of parser as AsyncIterable<AttachmentStream | MessageText>) {
    if (part.type === 'text') {
      body = part
      continue
    }
    const content = await buffer(part.content)
    part.release?.()
    // A part that names no type has `false`, whatever the types say.
    const contentType = part.contentType || ''
    const filename = part.filename || (contentType === 'message/rfc822' && (await nameOfMail(content)))
    // The checksum stands in the part only now.
    attachments.push({ ...part, contentType, content, ...(filename && { filename }) })
  }
  const { html = '', text = '', textConversionError } = body
  const messageId = parser.messageId?.trim() ?? ''
  return {
    headerLines: parser.headerLines || [],
    messageId: messageId.length <= MAX_MESSAGE_ID_CHARS ? messageId : '',
    inReplyTo: parser.inReplyTo?.trim() ?? '',
    references: splitMessageIds(parser.references),
    subject: headerText(parser.subject ?? '', MAX_SUBJECT_CHARS),
    from: senders(parser.from),
    to: mailAddresses(parser.to),
    cc: mailAddresses(parser.cc),
    replyTo: mailAddresses(parser.replyTo),
    html: cutText(html, MAX_BODY_CHARS),
    text: textConversionError ? '' : cutText(text, MAX_BODY_CHARS),
    attachments
  }
}

/** Mail programs attach mail without a name. Its subject tells several of them apart. */
async function nameOfMail(source: Buffer): Promise<string> {
  const [head = ''] = source.toString('latin1', 0, MAX_HEAD_CHARS).split(/\r?\n\r?\n/, 1)
  const { subject } = await parseSource(source.subarray(0, head.length)).catch(() => ({ subject: '' }))
  // What stands before a slash would pass for a folder.
  return subject && `${subject.replace(/[/\\]/g, '-')}.eml`
}
