import { isUtf8 } from 'node:buffer'

const HEAD_BYTES = 4096
const META_CHARSET = /<meta\b[^>]{0,200}?charset ?= ?["']?([\w:.-]{1,40})/i
/** What older programs write without saying so. */
const OLD_CHARSET = 'windows-1252'
/** How ISO-2022-JP begins Japanese. Nothing else looks like that. */
const JAPANESE_BEGINS = ['\x1b$B', '\x1b$@']
/** A change of alphabet right before another, as where two encoded words meet. Decoders take it for an attack. */
const IDLE_CHANGE = /\x1b[$(][@BIJ](?=\x1b[$(])/g
/** Two letters as hardly a Japanese sentence lacks them. In no other charset does EUC-JP read so by chance. */
const HIRAGANA = /[\u3041-\u3096]{2}/

/** Reads text whose charset no header names: by the `<meta>` of HTML, or else by its bytes. */
export function decodeText(bytes: Buffer): string {
  const [, charset] = META_CHARSET.exec(bytes.toString('latin1', 0, HEAD_BYTES)) ?? []
  return decodeBytes(bytes, charset)
}

/**
 * UTF-8 where it is that, as no other charset looks like it by chance, while templates often keep a `<meta>` that is
 * no longer true. Else the charset that is named beside the text; without one Japanese where it is that, or UTF-8, even
 * with a letter cut in half, unless no letter beyond ASCII can be read as that.
 */
export function decodeBytes(bytes: Buffer, charset?: string): string {
  if (JAPANESE_BEGINS.some((beginning) => bytes.includes(beginning))) {
    const japanese = bytes.toString('latin1').replace(IDLE_CHANGE, '')
    return new TextDecoder('iso-2022-jp').decode(Buffer.from(japanese, 'latin1'))
  }
  // Beside mail in ISO-2022-JP, which has only seven bits, file names stand in the charset of the sender's disk.
  const disk = charset?.replace(/^(?:(?:cs)?iso-?2022-?jp|cp5022\d)$/i, 'shift_jis')
  const told = disk !== undefined && !isUtf8(bytes) ? decodeAs(disk, bytes) : undefined
  if (told !== undefined) return told
  const text = bytes.toString()
  if (!text.includes('\ufffd')) return text
  const japanese = decodeAs('euc-jp', bytes, { fatal: true }) ?? ''
  if (HIRAGANA.test(japanese)) return japanese
  return /[^\0-\x7f\ufffd]/.test(text) ? text : new TextDecoder(OLD_CHARSET).decode(bytes)
}

function decodeAs(
  charset: string,
  bytes: Buffer,
  options?: ConstructorParameters<typeof TextDecoder>[1]
): string | undefined {
  try {
    const decoder = new TextDecoder(charset, options)
    // What could be read byte by byte up to here is no UTF-16, whatever it says.
    return decoder.encoding.startsWith('utf-') ? undefined : decoder.decode(bytes)
  } catch {
    return undefined
  }
}
