import { fetchProxiedImage } from './fetch-image.ts'
import { limitConcurrency } from './limit-concurrency.ts'
import { mediaProxyTarget } from './media-address.ts'
import { checkMediaHost, sendMediaRequest } from './platform-network.ts'

const MEDIA_TIMEOUT_MS = 15_000

const limitMediaRequests = limitConcurrency(4)

/**
 * Answers the page's requests for images that are only to be had over http. A mail decides what is asked
 * for here, so it must reach nothing but public web servers.
 */
export async function serveMailMedia(request: Request): Promise<Response> {
  const target = mediaProxyTarget(request.url)
  if (target === null) return new Response(null, { status: 400 })
  const signal = AbortSignal.any([request.signal, AbortSignal.timeout(MEDIA_TIMEOUT_MS)])
  try {
    const { contentType, body } = await limitMediaRequests(
      () => fetchProxiedImage(target, { checkHost: checkMediaHost, send: sendMediaRequest }, signal),
      signal
    )
    return new Response(body, {
      headers: {
        'Content-Type': contentType,
        'Cache-Control': 'private, max-age=3600',
        'X-Content-Type-Options': 'nosniff'
      }
    })
  } catch (error) {
    const message = error instanceof Error && error.message ? error.message : 'unknown error'
    console.error(`[media] could not load an http image: ${message}`)
    return new Response(null, { status: 502 })
  }
}
