import { isAscii, isUtf8 } from 'node:buffer'

const HEAD_BYTES = 4096
const META_CHARSET = /<meta\b[^>]{0,200}?charset ?= ?["']?([\w:.-]{1,40})/i

/** Reads HTML whose charset no header names: by its `<meta>`, or else as UTF-8. */
export function decodeHtml(bytes: Buffer): string {
  // No other charset looks like UTF-8 by chance, while templates often keep a `<meta>` that is no longer true.
  if (!isAscii(bytes) && isUtf8(bytes)) return bytes.toString()
  const [, charset] = META_CHARSET.exec(bytes.toString('latin1', 0, HEAD_BYTES)) ?? []
  try {
    const decoder = new TextDecoder(charset)
    // What could be read byte by byte up to here is no UTF-16, whatever it says.
    return decoder.encoding.startsWith('utf-16') ? bytes.toString() : decoder.decode(bytes)
  } catch {
    return bytes.toString()
  }
}
