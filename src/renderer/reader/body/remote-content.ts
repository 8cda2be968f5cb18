/** How much HTML is searched. A mail that loads something does so within it. */
const SCAN_LENGTH = 512 * 1024

const EMBEDDED_IMAGE = /\bdata:image\/[^"')\s>]*/gi
const REMOTE_REFERENCE =
  /(?:src|background|srcset)\s{0,4}=\s{0,4}["']?\s{0,4}(?:https?:)?\/\/|url\(\s{0,4}["']?(?:https?:)?\/\//i

/** Whether the mail would load anything from outside. */
export function hasRemoteContent(html: string | undefined): boolean {
  if (!html) return false
  // Embedded images can be longer than what is searched.
  const searched = html.length > SCAN_LENGTH ? html.replace(EMBEDDED_IMAGE, 'data:') : html
  return REMOTE_REFERENCE.test(searched.slice(0, SCAN_LENGTH))
}
