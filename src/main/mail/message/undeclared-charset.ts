import { isUtf8 } from 'node:buffer'

// Programs from before MIME, of which Japan still runs many, write headers and text in a charset that they name late
// or nowhere.

/** How ISO-2022-JP begins Japanese. Nothing else looks like that. */
const JAPANESE_BEGINS = ['\x1b$B', '\x1b$@']
const CHARSET = /\bcharset ?= ?"?([\w:.-]{1,40})/i

export function isIso2022Jp(bytes: Buffer): boolean {
  return JAPANESE_BEGINS.some((beginning) => bytes.includes(beginning))
}

/** The message with the letters of its head in UTF-8, as the parser expects those that are not encoded. */
export function withReadableHead(message: Buffer): Buffer {
  const ends = ['\r\n\r\n', '\n\n'].map((emptyLine) => message.indexOf(emptyLine)).filter((end) => end !== -1)
  const head = message.subarray(0, Math.min(...ends, message.length))
  const charset = isIso2022Jp(head)
    ? 'iso-2022-jp'
    : isUtf8(head)
      ? undefined
      : CHARSET.exec(head.toString('latin1'))?.[1]
  if (charset === undefined) return message
  try {
    const decoder = new TextDecoder(charset)
    // What could be read byte by byte up to here is no UTF-16, whatever it says.
    if (decoder.encoding.startsWith('utf-16')) return message
    return Buffer.concat([Buffer.from(decoder.decode(head)), message.subarray(head.length)])
  } catch {
    return message
  }
}
