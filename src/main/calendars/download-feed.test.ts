/*
 * Drives `downloadFeed` through real requests to a calendar host that is started once and shared
 * by all tests. Most tests publish an answer at `/feed.ics`, download it through `fetchFeed`, and
 * check either the calendar's name or the words of the failure. Publishing reuses one path, so a
 * test's answer replaces the one before it.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type CalendarHost, fetchFeed, startCalendarHost } from '../../../e2e/servers/calendar-host.ts'
import type { Answer } from '../../../e2e/servers/web-server.ts'
import { type DownloadOptions, downloadFeed } from './download-feed.ts'

let host: CalendarHost
beforeAll(async () => {
  host = await startCalendarHost()
})
afterAll(() => host.stop())

/**
 * `options` is spread last, so a test can shorten the time, lower the size limit or put its own
 * `fetch` in place of the real one.
 */
const download = (feed: string | Answer, options: Partial<DownloadOptions> = {}) =>
  downloadFeed(host.publish('/feed.ics', feed), { fetch: fetchFeed, ...options })
/**
 * A function, not a finished `Response`: a body can be read only once, and the first test requests
 * the same answer twice.
 */
const status = (status: number) => () => new Response('', { status })
const named = (name: string) => `BEGIN:VCALENDAR\nX-WR-CALNAME:${name}\nEND:VCALENDAR`
/** Sends this much, and then nothing for ever. */
const stalling =
  (text: string, headers = {}) =>
  () =>
    new Response(new ReadableStream({ start: (body) => body.enqueue(Buffer.from(text)) }), { headers })

// Each row holds the answer, then part of the usual message, then part of the one for Google. The
// line break before `<!DOCTYPE` checks that leading blanks are cut before the text is matched.
test.each<[string | Answer, string, string]>([
  [status(403), 'refused this address', 'Google Calendar won’t share'],
  [status(410), 'There’s no calendar at this address', 'Google Calendar has no calendar'],
  [status(429), 'is busy', 'is busy'],
  [status(418), 'answered with error 418.', 'answered with error 418.'],
  ['\n<!DOCTYPE html><title>Sign in</title>', 'leads to a web page', 'doesn’t lead to a calendar feed'],
  ['{}', 'didn’t return a calendar', 'doesn’t lead to a calendar feed']
])('answer %# is put into words, for Google into its own', async (answer, usual, google) => {
  await expect(download(answer)).rejects.toThrow(usual)
  const url = host.publish('/feed.ics', answer)
  // The hostname alone selects Google's wording. The replaced `fetch` ignores that address and
  // asks the test host instead.
  const fromGoogle = downloadFeed('https://calendar.google.com/calendar/ical/a/basic.ics', {
    fetch: (_url, signal) => fetchFeed(url, signal)
  })
  await expect(fromGoogle).rejects.toThrow(google)
})

// In windows-1252 the é is a single byte that UTF-8 would reject, so the name survives only if the
// charset is found despite its capital, spaces and quotes. An unknown charset makes `TextDecoder`
// throw, and UTF-8 is used.
test.each([
  ['text/calendar; Charset = "windows-1252"', Buffer.from(named('Café'), 'latin1')],
  ['text/calendar; charset=klingon', Buffer.from(`\uFEFF\r\n\r\n${named('Café').replace('BEGIN', 'begin')}`)]
])('%s is read', async (type, bytes) => {
  expect(await download(() => new Response(bytes, { headers: { 'Content-Type': type } }))).toMatchObject({
    name: 'Café'
  })
})

test('a feed over the limit is given up without waiting for its end, and the line is closed', async () => {
  const feed = named('Club')
  // The feed is plain ASCII, 47 characters and so 47 bytes. Exactly 47 passes; one more line break
  // makes 48 and fails. The other answer fails on its declared 9999 before its body is read.
  const options = { maxBytes: feed.length }
  expect(await download(feed, options)).toMatchObject({ name: 'Club' })
  for (const answer of [stalling(`${feed}\n`), stalling('B', { 'Content-Length': '9999' })]) {
    await expect(download(answer, options)).rejects.toThrow('too large')
    // Polled, because the host notices the closed connection a little after the download has
    // failed.
    await expect.poll(() => host.requests.at(-1)?.signal.aborted).toBe(true)
  }
})

test('a server that hangs, before its answer or in the middle of it, runs out of time', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The first answer never arrives, the second stops inside its body. Both must be reported as a
  // timeout, not as unreachable or broken off.
  for (const answer of [() => new Promise<never>(() => {}), stalling('BEGIN:VCALENDAR')]) {
    await expect(download(answer, { timeoutMs: 200 })).rejects.toThrow('took too long')
  }
})

test('a feed whose end is missing is no whole one, though the answer ended well', async () => {
  // The first calendar is complete, so looking for `END:VCALENDAR` anywhere would accept this
  // text. Only what follows the last `BEGIN:VCALENDAR` counts.
  const broken = `${named('Club')}\nBEGIN:VCALENDAR\nBEGIN:VEVENT\nDTSTART:20250301\nEND:VEVENT\n`
  await expect(download(broken)).rejects.toThrow('stopped before it finished')
})

test('the log names no address', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await expect(
    download('', { fetch: (url) => Promise.reject(new TypeError(`No way to ${url} today`)) })
  ).rejects.toThrow('couldn’t reach')
  expect(warn).toHaveBeenLastCalledWith(
    '[calendars] could not download a calendar: TypeError: No way to <address> today'
  )
})
