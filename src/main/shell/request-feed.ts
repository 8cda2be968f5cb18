import type { Readable } from 'node:stream'
import { net } from 'electron'
import { FEED_ACCEPT, type FeedAnswer, type FeedRequest } from '../calendars/feed-request.ts'

const MAX_REDIRECTS = 20

/**
 * Through the platform's network, which knows the user's proxy. Not with its `fetch`, which throws out of
 * everybody's reach at a header that isn't Latin-1, such as the name of a Chinese calendar's file.
 */
export const requestFeed: FeedRequest = async (url, signal) => {
  let target = url
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const answer = await requestOnce(target, signal)
    if (typeof answer !== 'string') return answer
    if (!/^https?:/.test(answer)) throw new Error('The server redirected away from the web')
    target = answer
  }
  throw new Error('The server redirected too often')
}

/** The answer, or the address to which the server sends us on. */
function requestOnce(url: string, signal: AbortSignal): Promise<FeedAnswer | string> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    const request = net.request({
      url,
      headers: { Accept: FEED_ACCEPT },
      redirect: 'manual',
      credentials: 'omit',
      cache: 'no-store',
      bypassCustomProtocolHandlers: true
    })
    signal.addEventListener('abort', () => request.abort(), { once: true })
    request.on('abort', () => reject(new Error('The request was stopped')))
    request.on('error', reject)
    request.on('redirect', (_status, _method, location) => {
      resolve(location)
      request.abort()
    })
    request.on('response', (response) => {
      const header = (name: string) => [response.headers[name]].flat()[0]
      // Whoever reads the body hears of its failure; one that nobody reads must not end the process.
      response.on('error', () => {})
      resolve({
        status: response.statusCode,
        contentType: header('content-type'),
        contentLength: header('content-length'),
        // The platform's answer is a stream, which its type doesn't say.
        body: response as unknown as Readable
      })
    })
    request.end()
  })
}
