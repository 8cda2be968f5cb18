import type { InlineImage } from '../../../bridge/mail.ts'
import { cidLinks, normalizeCid } from '../../../shared/cid-links.ts'
import { MAX_BODY_CHARS, MAX_INLINE_CIDS } from '../../../shared/mail-limits.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { getBridge } from '../../state/bridge.ts'
import { db } from '../../store/database.ts'
import { replaceBody } from '../../store/messages.ts'
import type { InlineImages } from './mail-html.ts'

/** Mails whose images are kept; more only while more are on screen. */
const MAX_MESSAGES = 12

/** What a mail's HTML needs from the server. */
export interface WantedContent {
  readonly cids: readonly string[]
  /** The stored body was cut in the midst of its images: it has to be built anew. */
  readonly body: boolean
}

interface Loaded {
  readonly images: InlineImages
  /** The content ids that need not be asked for again. */
  readonly asked: ReadonlySet<string>
}

export const NO_IMAGES: InlineImages = new Map()
const NOTHING_LOADED: Loaded = { images: NO_IMAGES, asked: new Set() }

/** By mail id, the one used last at the end. */
const loading = new Map<string, Promise<Loaded>>()
const settled = new Map<string, Loaded>()
/** How many frames show a mail. */
const watchers = new Map<string, number>()
const downloads = new Map<string, string>()
const cancelled = new Set<string>()
const rebuilt = new Set<string>()

export function inlineImagesToLoad({
  html = '',
  attachments
}: Pick<MailMessage, 'attachments'> & { readonly html?: string | undefined }): WantedContent {
  const loadable = new Set(
    attachments.flatMap(({ cid, contentType }) =>
      cid !== undefined && /^(?:image\/|application\/octet-stream$)/i.test(contentType) ? [normalizeCid(cid)] : []
    )
  )
  const cids = loadable.size === 0 ? [] : cidLinks(html).filter((cid) => loadable.has(cid))
  return { cids: cids.slice(0, MAX_INLINE_CIDS), body: isCutWithImages(html) }
}

/** The images of a mail that are there already, if they are all that it needs. */
export function settledImages(mailId: string, { cids, body }: WantedContent): InlineImages | undefined {
  const state = settled.get(mailId)
  const complete = state && cids.every((cid) => state.asked.has(cid)) && (!body || rebuilt.has(mailId))
  return complete ? state.images : undefined
}

/** Fetches what is still missing, after what is under way for the same mail. */
export async function loadInlineImages(message: MailMessage, wanted: WantedContent): Promise<InlineImages> {
  const { id } = message
  const step: Promise<Loaded> = (loading.get(id) ?? Promise.resolve(NOTHING_LOADED)).then(async (before) => {
    const missing = {
      cids: wanted.cids.filter((cid) => !before.asked.has(cid)),
      body: wanted.body && !rebuilt.has(id)
    }
    const state = missing.cids.length > 0 || missing.body ? await download(message, missing, before) : before
    if (loading.get(id) === step) settled.set(id, state)
    return state
  })
  loading.delete(id)
  loading.set(id, step)
  dropUnseen()
  return (await step).images
}

/** Says that a frame shows the mail; returns how to say that it no longer does. */
export function watchInlineImages(mailId: string): () => void {
  watchers.set(mailId, (watchers.get(mailId) ?? 0) + 1)
  return () => {
    const left = (watchers.get(mailId) ?? 1) - 1
    if (left > 0) watchers.set(mailId, left)
    else watchers.delete(mailId)
    // A frame that takes this one's place in the same moment goes on with the download.
    if (left === 0) setTimeout(() => watchers.has(mailId) || leave(mailId))
  }
}

function leave(mailId: string): void {
  dropUnseen()
  const requestId = downloads.get(mailId)
  if (requestId === undefined) return
  cancelled.add(requestId)
  getBridge()
    .mail.cancelInlineContent(requestId)
    .catch((error: unknown) => console.warn('[reader] could not cancel an inline image download', error))
}

/** Lets the oldest images go. Those on screen stay: a dropped address is a broken picture. */
function dropUnseen(): void {
  for (const [mailId, state] of loading) {
    if (loading.size <= MAX_MESSAGES) return
    if (watchers.has(mailId)) continue
    loading.delete(mailId)
    settled.delete(mailId)
    void state.then(({ images }) => {
      for (const address of images.values()) URL.revokeObjectURL(address.replace(/#.*/, ''))
    })
  }
}

async function download(message: MailMessage, wanted: WantedContent, before: Loaded): Promise<Loaded> {
  const { id, accountId, folder, uid, uidValidity, gmailMessageId } = message
  const requestId = crypto.randomUUID()
  downloads.set(id, requestId)
  try {
    const reference = { accountId, folder, uid, uidValidity, ...(gmailMessageId !== undefined && { gmailMessageId }) }
    const { body, images } = await getBridge().mail.fetchInlineContent({ ...reference, ...wanted, requestId })
    if (wanted.body) rebuilt.add(id)
    if (body && (body.html !== message.html || body.text !== message.text)) await replaceBody(db, id, body)
    return {
      images: images.length === 0 ? before.images : new Map([...before.images, ...images.map(toAddress)]),
      asked: new Set([...before.asked, ...wanted.cids, ...cidLinks(body?.html ?? '')])
    }
  } catch (error) {
    if (!cancelled.has(requestId)) console.warn('[reader] could not load inline images', error)
    return before
  } finally {
    cancelled.delete(requestId)
    if (downloads.get(id) === requestId) downloads.delete(id)
  }
}

/** The type stands in the address for whoever saves the image: a file without an ending opens in no program. */
function toAddress({ cid, contentType, data }: InlineImage): readonly [string, string] {
  const address = URL.createObjectURL(new Blob([new Uint8Array(data)], { type: contentType }))
  return [normalizeCid(cid), `${address}#${contentType}`]
}

function isCutWithImages(html: string): boolean {
  return html.length >= MAX_BODY_CHARS && html.includes('data:image/')
}
