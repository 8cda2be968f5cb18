/*
 * Checks how GmailClient deals with time: silence, repeated tries and the quota. Fake fetch
 * functions stand in for Google and timers are faked, so minutes of waiting pass at once and no
 * request leaves the machine.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type GmailCaller, GmailClient } from './gmail-client.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Never aborted and never outdated, so a failure in these tests comes from the client or the fake
 * answer.
 */
const caller: GmailCaller = {
  accountId: 'a',
  credential: { accessToken: 't' },
  signal: new AbortController().signal,
  assertActive() {},
  isAwaited: () => false
}

test('a slow line may take its time, a silent one may not', async () => {
  const slow = vi.fn<typeof fetch>(async (_url, { body } = {}) => {
    let sent = ''
    for await (const piece of body as unknown as AsyncIterable<Uint8Array>) {
      // Each step stays below the limit of 60 seconds, though together they far exceed it.
      vi.advanceTimersByTime(50_000)
      sent += Buffer.from(piece).toString()
    }
    const pieces = [...sent].values()
    // Hands back the 13 characters of {"raw":"abc"} one per read. With the closing read that makes
    // 14 pauses of 50 seconds, 700 in all.
    const answer = new ReadableStream<Uint8Array>(
      {
        pull(controller) {
          vi.advanceTimersByTime(50_000)
          const { done, value } = pieces.next()
          if (done) controller.close()
          else controller.enqueue(Buffer.from(value))
        }
      },
      { highWaterMark: 0 }
    )
    return new Response(answer)
  })
  const body = { raw: 'abc' }
  expect(await new GmailClient(slow, 60_000).request(caller, '/profile', { method: 'POST', body })).toEqual(body)
  expect(slow.mock.calls[0]?.[1]?.signal?.aborted).toBe(false)

  // Settles only when its signal aborts, like a server that never answers.
  const silent: typeof fetch = (_url, { signal } = {}) =>
    new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
  const request = new GmailClient(silent, 60_000).request(caller, '/profile')
  // Attached before the clock moves, so the rejection finds a handler.
  const outcome = expect(request).rejects.toThrow('Google did not respond in time. Please try again.')
  await vi.advanceTimersByTimeAsync(60_000)
  await outcome
})

const refusal = (status: number, { reason = '', message = '', retryAfter = '' } = {}) =>
  Response.json(
    { error: { message, errors: [{ reason }] } },
    { status, headers: retryAfter ? { 'Retry-After': retryAfter } : {} }
  )

// Doubling waits of 1, 2, 4 and 8 seconds give tries at 0, 1, 3, 7 and 15; a Retry-After of 3600
// leads to waits of just 30. A letter answered with 503 goes once, as it may have been taken.
test.each([
  ['a read', 503, {}, [0, 1, 3, 7, 15]],
  ['a read', 429, { retryAfter: '3' }, [0, 3, 6, 9, 12]],
  ['a read', 429, { retryAfter: '3600' }, [0, 30, 60, 90, 120]],
  ['a read', 403, { reason: 'dailyLimitExceeded' }, [0]],
  ['a read', 400, {}, [0]],
  ['a letter', 429, {}, [0, 1, 3, 7, 15]],
  ['a letter', 403, { reason: 'userRateLimitExceeded' }, [0, 1, 3, 7, 15]],
  ['a letter', 503, { retryAfter: '1' }, [0]],
  ['a letter', 429, { message: 'User-rate limit exceeded (Mail sending)' }, [0]]
])('%s that is answered %i with %j is tried at the seconds %j', async (what, status, details, seconds) => {
  const start = Date.now()
  const times: number[] = []
  const fetcher: typeof fetch = async () => {
    times.push((Date.now() - start) / 1000)
    return refusal(status, details)
  }
  const request = new GmailClient(fetcher, 60_000).request(caller, '/profile', { sending: what === 'a letter' })
  const outcome = expect(request).rejects.toThrow()
  // Well past the last expected try at 120 seconds, so a sixth would show up in times.
  await vi.advanceTimersByTimeAsync(300_000)
  await outcome
  expect(times).toEqual(seconds)
})

test('a letter doesn’t wait for the quota, but counts', async () => {
  const client = new GmailClient(async () => Response.json({}), 60_000)
  // The clock stands still here, so a letter that waited for quota would hang the loop. Afterwards
  // account a must wait a full minute for one unit, while b still has 4500 free.
  for (let count = 0; count < 46; count++) await client.request(caller, '/messages/send', { sending: true })
  expect([client.delayFor('a', 1), client.delayFor('b', 4500)]).toEqual([60_000, 0])
})
