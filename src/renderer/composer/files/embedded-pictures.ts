import type { MailMessage } from '../../../shared/mail-message.ts'
import { newId } from '../../state/new-id.ts'
import type { PickedFile } from '../compose-draft.ts'

const EMBEDDED_PICTURE = /\bsrc\s*=\s*(["'])data:(image\/([a-z]+)[\w.+-]*);base64,([\w+/=\s]+)\1/gi

/**
 * The pictures that a mail holds in its HTML itself: they are no parts of it that could be forwarded. Those that are
 * parts stand in the stored HTML, too, and are known by their size.
 */
export function embeddedPictures({ html = '', attachments }: MailMessage): readonly PickedFile[] {
  const sizes = new Set(attachments.map(({ size }) => size))
  return Array.from(html.matchAll(EMBEDDED_PICTURE)).flatMap(([, , contentType = '', format = '', data = '']) => {
    const content = bytesOf(data)
    if (sizes.has(content.length)) return []
    // Here a picture may stand several times.
    sizes.add(content.length)
    const filename = `image-${sizes.size}.${format.toLowerCase().replace('jpeg', 'jpg')}`
    return { id: newId('att'), kind: 'file', filename, contentType, size: content.length, content }
  })
}

function bytesOf(base64: string): Uint8Array {
  try {
    return Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))
  } catch {
    // No browser shows it either.
    return new Uint8Array()
  }
}
