import { isIP } from 'node:net'
import { Readable } from 'node:stream'
import { net, session } from 'electron'
import { checkResolvedAddresses, type PinnedAddress } from './check-host.ts'
import { IMAGE_ACCEPT, type ImageAnswer, type ImageSender } from './image-sender.ts'
import { nodeSend } from './node-send.ts'

/** Checks a host as the window itself would reach it; null when that goes through the user's proxy. */
export async function checkMediaHost(target: URL): Promise<PinnedAddress | null> {
  const pinned = await checkResolvedAddresses(target, { resolve })
  const [route] = (await session.defaultSession.resolveProxy(target.href)).split(';')
  return route?.trim() === 'DIRECT' ? pinned : null
}

export const sendMediaRequest: ImageSender = (target, pinned, signal) =>
  pinned ? nodeSend(session.defaultSession.getUserAgent())(target, pinned, signal) : sendThroughProxy(target, signal)

async function resolve(host: string): Promise<readonly string[]> {
  if (isIP(host)) return [host]
  const { endpoints } = await session.defaultSession.resolveHost(host)
  return endpoints.map(({ address }) => address)
}

/** Through the platform's network, which knows the user's proxy; nothing of the user goes along. */
function sendThroughProxy(target: URL, signal: AbortSignal): Promise<ImageAnswer> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const request = net.request({
      url: target.href,
      session: session.defaultSession,
      redirect: 'manual',
      credentials: 'omit',
      useSessionCookies: false,
      referrerPolicy: 'no-referrer'
    })
    const stop = () => request.abort()
    signal.addEventListener('abort', stop, { once: true })
    request.setHeader('Accept', IMAGE_ACCEPT)
    request.on('abort', () => reject(new Error('The image request was stopped')))
    request.on('error', reject)
    request.on('redirect', (status, _method, location) => {
      resolve({ status, location, contentType: '', body: Readable.from([]), discard: stop })
      stop()
    })
    request.on('response', (response) => {
      // Whoever reads the body hears of its failure; one that nobody reads must not end the process.
      response.on('error', () => {})
      const contentType = response.headers['content-type']
      resolve({
        status: response.statusCode,
        contentType: (Array.isArray(contentType) ? contentType[0] : contentType) ?? '',
        // The platform's answer is a stream, which its type doesn't say.
        body: response as unknown as Readable,
        discard: stop
      })
    })
    request.end()
  })
}
