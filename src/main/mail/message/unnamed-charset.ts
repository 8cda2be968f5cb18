import { isAscii, isUtf8 } from 'node:buffer'

const HEAD_BYTES = 4096
const META_CHARSET = /<meta\b[^>]{0,200}?charset ?= ?["']?([\w:.-]{1,40})/i
/** What older programs write without saying so. */
const OLD_CHARSET = 'windows-1252'

/** Reads text whose charset no header names: by the `<meta>` of HTML, or else by its bytes. */
export function decodeText(bytes: Buffer): string {
  // No other charset looks like UTF-8 by chance, while templates often keep a `<meta>` that is no longer true.
  if (!isAscii(bytes) && isUtf8(bytes)) return bytes.toString()
  const [, charset] = META_CHARSET.exec(bytes.toString('latin1', 0, HEAD_BYTES)) ?? []
  if (charset === undefined) return decodeBytes(bytes)
  try {
    const decoder = new TextDecoder(charset)
    // What could be read byte by byte up to here is no UTF-16, whatever it says.
    return decoder.encoding.startsWith('utf-16') ? bytes.toString() : decoder.decode(bytes)
  } catch {
    return decodeBytes(bytes)
  }
}

/** UTF-8, even with a letter cut in half, unless no letter beyond ASCII can be read as that. */
export function decodeBytes(bytes: Buffer): string {
  const text = bytes.toString()
  return text.includes('\ufffd') && !/[^\0-\x7f\ufffd]/.test(text) ? new TextDecoder(OLD_CHARSET).decode(bytes) : text
}
