import { isAscii, isUtf8 } from 'node:buffer'

const HEAD_BYTES = 4096
const META_CHARSET = /<meta\b[^>]{0,200}?charset ?= ?["']?([\w:.-]{1,40})/i

/** Some letter beyond ASCII as UTF-8 writes it. Words in Windows-1252 have no such pair. */
const UTF8_LETTER = /[\xc3-\xf4][\x80-\xbf]/

/** Reads a text whose charset no header names: by the `<meta>` of HTML, or else as its bytes look. */
export function decodeUnnamed(bytes: Buffer, charset = charsetInMarkup(bytes)): string {
  // No other charset looks like UTF-8 by chance, while templates often keep a `<meta>` that is no longer true.
  if (!isAscii(bytes) && isUtf8(bytes)) return bytes.toString()
  if (!charset) return decodeByLooks(bytes)
  try {
    const decoder = new TextDecoder(charset)
    // What could be read byte by byte up to here is no UTF-16, whatever it says.
    return decoder.encoding.startsWith('utf-16') ? bytes.toString() : decoder.decode(bytes)
  } catch {
    return bytes.toString()
  }
}

function charsetInMarkup(bytes: Buffer): string | undefined {
  return META_CHARSET.exec(bytes.toString('latin1', 0, HEAD_BYTES))?.[1]
}

/** Old programs in the West mean Windows-1252; a single broken byte doesn't make UTF-8 that. */
function decodeByLooks(bytes: Buffer): string {
  return isAscii(bytes) || UTF8_LETTER.test(bytes.toString('latin1'))
    ? bytes.toString()
    : new TextDecoder('windows-1252').decode(bytes)
}
