import { setImmediate as nextTurn } from 'node:timers/promises'
import type { CalendarFeed } from '../../shared/calendar/calendar-feed.ts'
import { isGoogleCalendarHost } from '../../shared/calendar/calendar-url.ts'
import { parseIcsFeedInSteps } from '../../shared/calendar/parse-feed.ts'
import type { Steps } from '../../shared/calendar/steps.ts'
import { isUserFacingError, UserFacingError } from '../../shared/user-facing-error.ts'
import {
  BROKEN_OFF_MESSAGE,
  MAX_FEED_MIB,
  notCalendarMessage,
  statusMessage,
  TIMEOUT_MESSAGE,
  TOO_LARGE_MESSAGE,
  UNREACHABLE_MESSAGE
} from './feed-failures.ts'
import type { FeedAnswer, FeedRequest } from './feed-request.ts'
import { loggableError } from './loggable-error.ts'

const MAX_FEED_BYTES = MAX_FEED_MIB * 1024 * 1024
const DOWNLOAD_TIMEOUT_MS = 30_000
/** Four feeds may be parsed at once, and together they must not hold up the windows. */
const TURN_MS = 8

const CHARSET = /charset\s*=\s*"?([\w.:-]{1,40})/i

export interface DownloadOptions {
  readonly fetch: FeedRequest
  /** For all of it: request, redirects and body. */
  readonly timeoutMs?: number
  readonly maxBytes?: number
}

/** The calendar at an address. Every failure is worded for the user, and none names the address. */
export async function downloadFeed(url: string, options: DownloadOptions): Promise<CalendarFeed> {
  const fromGoogle = isGoogleCalendarHost(new URL(url).hostname)
  const text = (await downloadText(url, fromGoogle, options)).trimStart()
  if (!/^BEGIN:VCALENDAR/i.test(text)) throw new UserFacingError(notCalendarMessage(text, fromGoogle))
  // Servers that stop in the middle often end the answer as if it were whole.
  const lastCalendar = text.slice(Math.max(0, text.lastIndexOf('BEGIN:VCALENDAR')))
  if (!/END:VCALENDAR/i.test(lastCalendar)) throw new UserFacingError(BROKEN_OFF_MESSAGE)
  return inTurns(parseIcsFeedInSteps(text))
}

async function downloadText(url: string, fromGoogle: boolean, options: DownloadOptions): Promise<string> {
  const { fetch, timeoutMs = DOWNLOAD_TIMEOUT_MS, maxBytes = MAX_FEED_BYTES } = options
  const request = new AbortController()
  const timer = setTimeout(() => request.abort(), timeoutMs)
  let answer: FeedAnswer | undefined
  try {
    answer = await fetch(url, request.signal)
    if (answer.status < 200 || answer.status > 299) throw new UserFacingError(statusMessage(answer.status, fromGoogle))
    return await readText(answer, maxBytes)
  } catch (cause) {
    if (isUserFacingError(cause)) throw cause
    console.warn(`[calendars] could not download a calendar: ${loggableError(cause)}`)
    const broke = answer ? BROKEN_OFF_MESSAGE : UNREACHABLE_MESSAGE
    throw new UserFacingError(request.signal.aborted ? TIMEOUT_MESSAGE : broke, { cause })
  } finally {
    clearTimeout(timer)
    // What wasn't read isn't wanted.
    request.abort()
  }
}

async function readText({ body, contentType, contentLength }: FeedAnswer, maxBytes: number): Promise<string> {
  if (Number(contentLength) > maxBytes) throw new UserFacingError(TOO_LARGE_MESSAGE)
  const decoder = decoderFor(contentType)
  let text = ''
  let received = 0
  for await (const chunk of body) {
    received += chunk.byteLength
    if (received > maxBytes) throw new UserFacingError(TOO_LARGE_MESSAGE)
    text += decoder.decode(chunk, { stream: true })
  }
  return text + decoder.decode()
}

function decoderFor(contentType = '') {
  try {
    return new TextDecoder(CHARSET.exec(contentType)?.[1])
  } catch {
    return new TextDecoder()
  }
}

/** Does long work a little at a time, and lets the process answer others in between. */
async function inTurns<Result>(steps: Steps<Result>): Promise<Result> {
  for (;;) {
    await nextTurn()
    for (const end = performance.now() + TURN_MS; performance.now() < end; ) {
      const step = steps.next()
      if (step.done) return step.value
    }
  }
}
