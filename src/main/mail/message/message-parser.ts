import { Transform } from 'node:stream'
import { MailParser } from 'mailparser'
import { cutText } from '../../../shared/text.ts'
import { decodeBytes, decodeText } from './unnamed-charset.ts'

/** A part as the parser's splitter has read its headers. */
interface MimePart {
  readonly parentNode: MimePart | false
  filename: string | false
  contentType: string | false
  disposition: string | false
  charset: string | false
}

interface Decoders {
  /** `supported` is false where the parser doesn't know the charset. */
  decodeStream(charset: string): Transform & { readonly supported?: boolean }
}

/** A header with a character for each of its bytes. */
interface RawHeader {
  readonly key: string
  readonly line: string
}

/** A part with its headers as the parser reads them. */
interface PartNode {
  readonly headers: ReadonlyMap<string, { readonly params?: Readonly<Record<string, string>> }>
}

/** The steps of the parser that its types leave out. */
interface ParserSteps {
  readonly libmime: { decodeWord(charset: string, encoding: string, text: string): string }
  createNode(part: MimePart): PartNode
  getDecoder(): Decoders
  processHeaders(headers: readonly RawHeader[]): unknown
}

const ParserWithSteps = MailParser as unknown as new (
  ...options: ConstructorParameters<typeof MailParser>
) => MailParser & ParserSteps

/** Stands for the charset of a text whose header names none. */
const UNNAMED_CHARSET = 'x-unnamed'
/** The headers of a mail and of its first text stand within so many bytes. */
const HEAD_BYTES = 16 * 1024
const CHARSET = /\bcharset ?= ?"?([\w:.-]{1,40})/i
/** Encoded words that the parser would leave as they are: it expects no such signs in a charset's name. */
const ODD_CHARSET = /=\?[\w-]{0,40}[.:][\w.:-]{0,40}(?=\?[bq]\?)/gi

/** The library's parser, taught what mail programs really send. */
export class MessageParser extends ParserWithSteps {
  private readonly maxTextChars: number
  /** The multiparts in which some of the mail's text has come. */
  private readonly withText = new Set<MimePart>()
  private lastCharset: string | undefined

  constructor(maxTextChars: number, source: Uint8Array) {
    // A length of 0 keeps the parser from making text of HTML, which would take longer than all the rest. It
    // sets `textConversionError` instead where its text lacks a part of the message.
    super({ maxHtmlLengthToParse: 0 })
    this.maxTextChars = maxTextChars
    // A mail of several parts names its charset only in them, and its subject stands before.
    const head = Buffer.from(source.subarray(0, HEAD_BYTES)).toString('latin1')
    this.lastCharset = CHARSET.exec(head)?.[1]
    const decoders = super.getDecoder()
    const decodeWord = this.libmime.decodeWord.bind(this.libmime)
    this.libmime.decodeWord = (charset, encoding, text) => {
      // A language may follow.
      const [name = ''] = charset.split('*')
      if (decoders.decodeStream(name).supported) return decodeWord(name, encoding, text)
      return decodeBytes(Buffer.from(decodeWord('binary', encoding, text), 'latin1'))
    }
  }

  /**
   * Asked for each plain part that belongs into the HTML, and at the end, once `text` is set, for all the
   * text again, which nobody reads. Without a limit, 25 MB of "<" would stop the program for seconds.
   */
  override textToHtml(text: string): string {
    return this.text === false ? super.textToHtml(cutText(text, this.maxTextChars)) : ''
  }

  override createNode(part: MimePart): PartNode {
    // From before there were subtypes (RFC 1049).
    if (part.contentType === 'text') part.contentType = 'text/plain'
    if (isInlineText(part)) {
      const containers = containersOf(part)
      if (part.filename && !this.beginsText(containers)) part.disposition = 'attachment'
      else for (const container of containers) this.withText.add(container)
      // Older programs also call ASCII what isn't.
      if (!part.charset || /^(?:us-?)?ascii$/i.test(part.charset)) part.charset = UNNAMED_CHARSET
    }
    const node = super.createNode(part)
    // The splitter takes a name's bytes for letters where they are no UTF-8.
    const { headers } = node
    part.filename =
      headers.get('content-disposition')?.params?.filename || headers.get('content-type')?.params?.name || part.filename
    return node
  }

  override getDecoder(): Decoders {
    const decoders = super.getDecoder()
    return {
      decodeStream(charset) {
        const decoder = decoders.decodeStream(charset)
        // A name that nobody knows says no more than none.
        return decoder.supported ? decoder : textDecoder()
      }
    }
  }

  /** The parser takes all bytes for UTF-8. */
  override processHeaders(headers: readonly RawHeader[]): unknown {
    const [, charset] = CHARSET.exec(headers.find(({ key }) => key === 'content-type')?.line ?? '') ?? []
    // A file has none of its own, and its name is in that of the text before it.
    this.lastCharset = charset ?? this.lastCharset
    return super.processHeaders(
      headers.map(({ key, line }) => ({
        key,
        line: inUtf8(line, this.lastCharset).replace(ODD_CHARSET, `=?${UNNAMED_CHARSET}`)
      }))
    )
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

/** Letters that aren't encoded are mostly in the charset of the text. */
function inUtf8(line: string, charset?: string): string {
  const utf8 = Buffer.from(decodeBytes(Buffer.from(line, 'latin1'), charset)).toString('latin1')
  // The last byte of "à" is a blank by itself, and the parser would trim it.
  return utf8.endsWith('\xa0') ? `${utf8}\0` : utf8
}

function textDecoder(): Transform {
  const chunks: Buffer[] = []
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      chunks.push(chunk)
      done()
    },
    flush: (done) => done(null, decodeText(Buffer.concat(chunks)))
  })
}
