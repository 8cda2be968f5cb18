import { createServer } from 'node:http'
import type { FeedRequest } from '../../src/main/calendars/feed-request.ts'
import { type Answer, serve } from './web-server.ts'

export interface CalendarHost {
  /** All that it was asked, oldest first. */
  readonly requests: readonly Request[]
  /** Serves a text as a calendar, or answers as told; gives the address. */
  publish(path: string, feed: string | Answer): string
  stop(): Promise<void>
}

export async function startCalendarHost(): Promise<CalendarHost> {
  const feeds = new Map<string, string | Answer>()
  const requests: Request[] = []
  const { port, stop } = await serve(createServer(), 'http', (request) => {
    requests.push(request)
    const feed = feeds.get(new URL(request.url).pathname)
    if (feed === undefined) return new Response('Not found', { status: 404 })
    return typeof feed === 'string'
      ? new Response(feed, { headers: { 'Content-Type': 'text/calendar' } })
      : feed(request)
  })
  return {
    requests,
    publish(path, feed) {
      feeds.set(path, feed)
      return `http://127.0.0.1:${port}${path}`
    },
    stop
  }
}

/** Node's way to a feed, for tests without the shell. */
export const fetchFeed: FeedRequest = async (url, signal) => {
  const { status, headers, body } = await fetch(url, { signal })
  return {
    status,
    contentType: headers.get('Content-Type') ?? undefined,
    contentLength: headers.get('Content-Length') ?? undefined,
    body: body ?? new Blob().stream()
  }
}
