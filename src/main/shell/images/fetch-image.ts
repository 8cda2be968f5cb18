import { checkResolvedAddresses, type PinnedAddress } from './check-host.ts'
import { type AllowedPorts, checkLink } from './image-link.ts'
import type { ImageAnswer, ImageSender } from './image-sender.ts'
import { nodeSend } from './node-send.ts'

const MAX_REDIRECTS = 3
const MAX_IMAGE_BYTES = 10 * 1024 * 1024
const TIMEOUT_MS = 15_000
const IMAGE_TYPE = /^image\/[a-z\d_.+-]+$/

export interface FetchImageOptions {
  readonly ports?: AllowedPorts
  readonly timeoutMs?: number
  readonly maxBytes?: number
  /** Refuses a host, or answers the address to connect to; null leaves that to the user's proxy. */
  readonly checkHost?: (target: URL) => Promise<PinnedAddress | null>
  readonly send?: ImageSender
}

export interface FetchedImage {
  readonly contentType: string
  readonly body: Uint8Array<ArrayBuffer>
}

/** Fetches an image that a mail links to. Every hop is checked anew: a redirect may point into the local network. */
export async function fetchProxiedImage(
  url: string,
  options: FetchImageOptions = {},
  callerSignal?: AbortSignal
): Promise<FetchedImage> {
  const { ports, timeoutMs = TIMEOUT_MS, maxBytes = MAX_IMAGE_BYTES } = options
  const { checkHost = checkResolvedAddresses, send = nodeSend() } = options
  const deadline = AbortSignal.timeout(timeoutMs)
  const signal = callerSignal ? AbortSignal.any([callerSignal, deadline]) : deadline

  let target = new URL(url)
  if (target.protocol !== 'http:') throw new Error('The image proxy only loads http links')

  for (let redirects = 0; ; redirects++) {
    // They would go to the server as a sign-in.
    target.username = ''
    target.password = ''
    checkLink(target, ports)
    const pinned = await untilAborted(checkHost(target), signal)
    const answer = await send(target, pinned, signal)
    if (answer.status >= 300 && answer.status < 400 && answer.location !== undefined) {
      answer.discard()
      if (redirects === MAX_REDIRECTS) throw new Error('The image link has too many redirects')
      target = new URL(answer.location, target)
      if (target.protocol !== 'http:' && target.protocol !== 'https:') {
        throw new Error('The image link redirects to an unsupported scheme')
      }
      continue
    }
    const contentType = answer.contentType.split(';', 1).join('').trim().toLowerCase()
    if (answer.status !== 200 || !IMAGE_TYPE.test(contentType)) {
      answer.discard()
      throw new Error(answer.status === 200 ? 'The link is not an image' : `The image server answered ${answer.status}`)
    }
    return { contentType, body: await readCapped(answer, maxBytes) }
  }
}

/** Counts what really arrives; the length that a server announces may be a lie. */
async function readCapped({ body, discard }: ImageAnswer, maxBytes: number): Promise<Uint8Array<ArrayBuffer>> {
  const chunks: Uint8Array[] = []
  let total = 0
  for await (const chunk of body) {
    total += chunk.byteLength
    if (total > maxBytes) {
      discard()
      throw new Error('The image is too large')
    }
    chunks.push(chunk)
  }
  return Buffer.concat(chunks, total)
}

/** A look-up can't be stopped, but nobody has to wait for it. */
function untilAborted<Result>(promise: Promise<Result>, signal: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason)
    if (signal.aborted) stop()
    signal.addEventListener('abort', stop, { once: true })
    promise.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop))
  })
}
