import { buffer } from 'node:stream/consumers'
import {
  type AttachmentCommon,
  type AttachmentStream,
  MailParser,
  type MailParserOptions,
  type MessageText,
  type ParsedMail
} from 'mailparser'
import { cutText } from '../../../shared/text.ts'

/** The longest HTML and the longest text that are kept of a message. */
export const MAX_BODY_CHARS = 2 * 1024 * 1024

export interface ParsedAttachment extends AttachmentCommon {
  readonly content: Uint8Array
  readonly checksum?: string
}

type HeaderField = 'messageId' | 'inReplyTo' | 'references' | 'subject' | 'from' | 'to' | 'cc' | 'replyTo'
type BodyField = 'html' | 'text' | 'textConversionError'

/** What the conversion reads of a message. */
export type ParsedMessage = Pick<ParsedMail, 'headerLines'> & {
  readonly [Field in HeaderField | BodyField]?: ParsedMail[Field] | undefined
} & { readonly attachments: readonly ParsedAttachment[] }

/**
 * A length of 0 keeps the parser from making text of HTML, which would take longer than all the rest. It
 * sets `textConversionError` instead where its text lacks a part of the message.
 */
export const PARSE_OPTIONS = { maxHtmlLengthToParse: 0 } as const satisfies MailParserOptions

/** Parses one message, letting go of the thread on the way. Links to its images stay as they are. */
export function parseSource(source: Uint8Array): Promise<ParsedMessage> {
  return new Promise((resolve, reject) => {
    const parser = new MessageParser(PARSE_OPTIONS)
    // Listened to for good: a parser that failed may fail again, and leave an attachment open for ever.
    parser.on('error', reject)
    collect(parser).then(resolve, reject)
    parser.end(source)
  })
}

class MessageParser extends MailParser {
  /**
   * Asked for each plain part that belongs into the HTML, and at the end, once `text` is set, for all the
   * text again, which nobody reads. Without a limit, 25 MB of "<" would stop the program for seconds.
   */
  override textToHtml(text: string): string {
    return this.text === false ? super.textToHtml(cutText(text, MAX_BODY_CHARS)) : ''
  }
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
    // The checksum stands in the part only now.
    attachments.push({ ...part, content })
  }
  const { messageId, inReplyTo, references, subject, from, to, cc, replyTo } = parser
  const { html, text, textConversionError } = body
  return {
    headerLines: parser.headerLines || [],
    ...{ messageId, inReplyTo, references, subject, from, to, cc, replyTo },
    ...{ html, text, textConversionError },
    attachments
  }
}
