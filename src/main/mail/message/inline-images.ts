import { normalizeCid, replaceCidLinks } from '../../../shared/cid-links.ts'
import { MAX_BODY_CHARS } from '../../../shared/mail-limits.ts'
import { asBuffer } from './as-buffer.ts'
import type { ParsedAttachment } from './parse-source.ts'

export interface InlinePart {
  readonly type: string
  readonly content: Uint8Array
}

const IMAGE_TYPE = /^image\/[a-z\d_.+-]+$/

/** How images begin that were sent without saying what they are. */
const IMAGE_SIGNATURES: readonly { readonly type: string; readonly matches: (content: Buffer) => boolean }[] = [
  { type: 'image/png', matches: startsWith('\x89PNG\r\n\x1a\n') },
  { type: 'image/jpeg', matches: startsWith('\xff\xd8\xff') },
  { type: 'image/gif', matches: startsWith('GIF8') },
  { type: 'image/webp', matches: (content) => startsWith('RIFF')(content) && startsWith('WEBP', 8)(content) }
]

/** The images that the message's HTML can link to, by their normalised content ids. */
export function inlineImages(attachments: readonly ParsedAttachment[]): ReadonlyMap<string, InlinePart> {
  const images = new Map<string, InlinePart>()
  for (const { cid, contentType, content } of attachments) {
    const key = normalizeCid(cid ?? '')
    const type = key === '' || images.has(key) ? undefined : imageType(contentType, content)
    if (type !== undefined) images.set(key, { type, content })
  }
  return images
}

/** Writes the linked images into the HTML as long as there is room for them; the page fetches the others. */
export function writeImagesInto(html: string, images: ReadonlyMap<string, InlinePart>): string {
  if (images.size === 0) return html
  const urls = new Map<string, string>()
  let room = MAX_BODY_CHARS - html.length
  return replaceCidLinks(html, (cid) => {
    const image = images.get(cid)
    if (!image || dataUrlLength(image) > room) return undefined
    const url = urls.get(cid) ?? dataUrl(image)
    urls.set(cid, url)
    room -= url.length
    return url
  })
}

function imageType(contentType: string, content: Uint8Array): string | undefined {
  const type = contentType.toLowerCase()
  if (IMAGE_TYPE.test(type)) return type
  if (type !== '' && type !== 'application/octet-stream') return undefined
  const start = asBuffer(content)
  return IMAGE_SIGNATURES.find(({ matches }) => matches(start))?.type
}

function startsWith(signature: string, offset = 0): (content: Buffer) => boolean {
  return (content) => content.toString('latin1', offset, offset + signature.length) === signature
}

const dataUrlStart = ({ type }: InlinePart) => `data:${type};base64,`

function dataUrl(image: InlinePart): string {
  return dataUrlStart(image) + asBuffer(image.content).toString('base64')
}

function dataUrlLength(image: InlinePart): number {
  return dataUrlStart(image).length + Math.ceil(image.content.byteLength / 3) * 4
}
