import type { MailMessage } from '../../../shared/mail-message.ts'
import { newId } from '../../state/new-id.ts'
import type { PickedFile } from '../compose-draft.ts'

const EMBEDDED_PICTURE = /\bsrc\s*=\s*(["'])data:(image\/([a-z]+)[\w.+-]*);base64,([\w+/=\s]+)\1/gi

/**
 * The pictures that a mail holds in its HTML itself: they are no parts of it that could be forwarded. Where others
 * are, all stand in the stored HTML, and can't be told apart.
 */
export function embeddedPictures({ html = '', attachments }: MailMessage): readonly PickedFile[] {
  if (attachments.some(({ cid }) => cid !== undefined)) return []
  return Array.from(html.matchAll(EMBEDDED_PICTURE), ([, , contentType = '', format = '', data = ''], index) => {
    const content = bytesOf(data)
    const filename = `image-${index + 1}.${format.toLowerCase().replace('jpeg', 'jpg')}`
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
