import type { InlineContent, InlineContentRequest } from '../../../bridge/mail.ts'
import { cidLinks } from '../../../shared/cid-links.ts'
import { inlineImages } from './inline-images.ts'
import { toMailBody } from './mail-body.ts'
import { parseSource } from './parse-source.ts'

/** The images that the page asks for and those that the body still links to, with the body when it is wanted. */
export async function readInlineContent(
  source: Uint8Array,
  request: Pick<InlineContentRequest, 'cids' | 'body'>
): Promise<InlineContent> {
  const message = await parseSource(source)
  const body = request.body ? toMailBody(message) : undefined
  const images = inlineImages(message.attachments)
  const wanted = new Set([...request.cids, ...cidLinks(body?.html ?? '')])
  return {
    ...(body && { body }),
    images: Array.from(wanted).flatMap((cid) => {
      const image = images.get(cid)
      return image ? [{ cid, contentType: image.type, data: image.content }] : []
    })
  }
}
