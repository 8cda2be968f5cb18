import { Transform } from 'node:stream'
import { MailParser } from 'mailparser'
import { cutText } from '../../../shared/text.ts'
import { decodeHtml } from './html-charset.ts'

/** A part as the parser's splitter has read its headers. */
interface MimePart {
  readonly parentNode: MimePart | false
  readonly filename: string | false
  contentType: string | false
  disposition: string | false
  charset: string | false
}

interface Decoders {
  decodeStream(charset: string): Transform
}

/** The two steps of the parser that its types leave out. */
interface ParserSteps {
  createNode(part: MimePart): unknown
  getDecoder(): Decoders
}

const ParserWithSteps = MailParser as unknown as new (
  ...options: ConstructorParameters<typeof MailParser>
) => MailParser & ParserSteps

/** Stands for the charset of HTML whose header names none. */
const CHARSET_IN_HTML = 'x-in-html'

/** The library's parser, taught what mail programs really send. */
export class MessageParser extends ParserWithSteps {
  private readonly maxTextChars: number
  private readonly undeclaredCharset: string | undefined
  /** The multiparts in which some of the mail's text has come. */
  private readonly withText = new Set<MimePart>()

  /** Plain text that names no charset is read in the one given, or else as UTF-8. */
  constructor(maxTextChars: number, undeclaredCharset?: string) {
    // A length of 0 keeps the parser from making text of HTML, which would take longer than all the rest. It
    // sets `textConversionError` instead where its text lacks a part of the message.
    super({ maxHtmlLengthToParse: 0 })
    this.maxTextChars = maxTextChars
    this.undeclaredCharset = undeclaredCharset
  }

  /**
   * Asked for each plain part that belongs into the HTML, and at the end, once `text` is set, for all the
   * text again, which nobody reads. Without a limit, 25 MB of "<" would stop the program for seconds.
   */
  override textToHtml(text: string): string {
    return this.text === false ? super.textToHtml(cutText(text, this.maxTextChars)) : ''
  }

  override createNode(part: MimePart): unknown {
    // From before there were subtypes (RFC 1049).
    if (part.contentType === 'text') part.contentType = 'text/plain'
    if (isInlineText(part)) {
      const containers = containersOf(part)
      if (part.filename && !this.beginsText(containers)) part.disposition = 'attachment'
      else for (const container of containers) this.withText.add(container)
      if (part.contentType === 'text/html') part.charset ||= CHARSET_IN_HTML
      else part.charset ||= this.undeclaredCharset ?? false
    }
    return super.createNode(part)
  }

  override getDecoder(): Decoders {
    const decoders = super.getDecoder()
    return { decodeStream: (charset) => (charset === CHARSET_IN_HTML ? htmlDecoder() : decoders.decodeStream(charset)) }
  }

  /** The mail's first text and its alternatives are no files even with a name: some programs name them, too. */
  private beginsText(containers: readonly MimePart[]): boolean {
    const shared = containers.find((container) => this.withText.has(container))
    return !shared || shared.contentType === 'multipart/alternative'
  }
}

function isInlineText({ contentType, disposition }: MimePart): boolean {
  return (contentType === 'text/plain' || contentType === 'text/html') && (!disposition || disposition === 'inline')
}

/** From the innermost outwards. */
function containersOf(part: MimePart): MimePart[] {
  const containers: MimePart[] = []
  for (let parent = part.parentNode; parent; parent = parent.parentNode) containers.push(parent)
  return containers
}

function htmlDecoder(): Transform {
  const chunks: Buffer[] = []
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      chunks.push(chunk)
      done()
    },
    flush: (done) => done(null, decodeHtml(Buffer.concat(chunks)))
  })
}
