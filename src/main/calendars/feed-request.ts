/** A server's answer, after all redirects. Nothing of its body is read before it is asked for. */
export interface FeedAnswer {
  readonly status: number
  readonly contentType: string | undefined
  readonly contentLength: string | undefined
  readonly body: AsyncIterable<Uint8Array>
}

/** Asks for an address without cookies or cache. The signal ends the request, also while its body comes. */
export type FeedRequest = (url: string, signal: AbortSignal) => Promise<FeedAnswer>

export const FEED_ACCEPT = 'text/calendar, text/plain;q=0.9, */*;q=0.8'
