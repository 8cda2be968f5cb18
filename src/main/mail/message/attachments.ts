import { detectExtension } from 'nodemailer/lib/mime-funcs'
import { cidLinks, normalizeCid } from '../../../shared/cid-links.ts'
import { lookup } from '../../../shared/lookup.ts'
import type { AttachmentMeta } from '../../../shared/mail-message.ts'
import { readableFilename, safeFilename } from '../../../shared/safe-filename.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import type { AttachmentFile } from '../mail-transport.ts'
import { isCalendarPart } from './invitation.ts'
import { type ParsedAttachment, type ParsedMessage, parseSource } from './parse-source.ts'

const MAX_SHOWN_FILENAME_CHARS = 1000

/** Where the library's table has none, or not the usual one. */
const ENDINGS: Readonly<Record<string, string>> = {
  'image/jpeg': 'jpg',
  'image/heic': 'heic',
  'image/heif': 'heif',
  'audio/mpeg': 'mp3',
  'video/quicktime': 'mov'
}

/** Pictures that no browser draws: in the text there would be nothing, and no file either. */
const NEVER_DRAWN = /^image\/(?:tiff|hei[cf]|(?:x-)?[ew]mf)\b/i

/** Further versions of a mail's text, for programs that know them. */
const OTHER_TEXTS = ['text/x-amp-html', 'text/watch-html']

/** The files of a message. The invitation itself and other versions of its text, parts without a name, are none. */
export function attachmentEntries(message: ParsedMessage): { meta: AttachmentMeta; content: Uint8Array }[] {
  const linked = new Set(cidLinks(message.html))
  const ids = new Set<string>()
  return message.attachments.flatMap((part, index) => {
    const filename = shownFilename(part)
    if (filename === '' && (isCalendarPart(part) || OTHER_TEXTS.includes(part.contentType))) return []
    const base = part.checksum ?? String(index)
    const id = ids.has(base) ? `${base}-${index}` : base
    ids.add(id)
    const cid = part.cid?.trim()
    const meta = {
      id,
      filename: filename || `attachment-${index + 1}${endingOf(part.contentType)}`,
      contentType: part.contentType || 'application/octet-stream',
      size: part.content.byteLength,
      ...(cid && { cid }),
      // Whatever the part says of itself: mailers give attachments a content id, or call them "inline".
      inline: Boolean(cid && linked.has(normalizeCid(cid))) && !NEVER_DRAWN.test(part.contentType)
    }
    return [{ meta, content: part.content }]
  })
}

/** The sender's own name for it, unless nobody could read it to its end. */
function shownFilename({ filename = '' }: ParsedAttachment): string {
  const name = readableFilename(filename).trim()
  return name.length <= MAX_SHOWN_FILENAME_CHARS ? name : safeFilename(name)
}

/** Without it, no program would open a file that came without a name. */
function endingOf(contentType: string): string {
  const type = contentType.toLowerCase()
  const ending = lookup(ENDINGS, type) ?? detectExtension(type)
  // What the table answers for types that say nothing.
  return type === '' || ending === 'bin' || ending === '*' ? '' : `.${ending}`
}

/** Takes the files with these ids out of a message, in their order. */
export async function extractAttachments(source: Uint8Array, ids: readonly string[]): Promise<AttachmentFile[]> {
  return ids.map(fileFinder(await parseSource(source)))
}

export async function extractAttachment(source: Uint8Array, id: string): Promise<AttachmentFile> {
  return fileFinder(await parseSource(source))(id)
}

function fileFinder(message: ParsedMessage): (id: string) => AttachmentFile {
  const entries = attachmentEntries(message)
  return (id) => {
    const entry = entries.find(({ meta }) => meta.id === id)
    if (!entry) throw new UserFacingError('That attachment is no longer in this message.')
    const { filename, contentType } = entry.meta
    return { filename: safeFilename(filename), contentType, content: entry.content }
  }
}
