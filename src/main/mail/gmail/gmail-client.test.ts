import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type GmailCaller, GmailClient } from './gmail-client.ts'
import { GmailHttpError } from './gmail-errors.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const caller: GmailCaller = {
  accountId: 'a',
  accessToken: 't',
  signal: new AbortController().signal,
  assertActive() {}
}

test('a slow line may take its time, a silent one may not', async () => {
  const slow = vi.fn<typeof fetch>(async (_url, { body } = {}) => {
    let sent = ''
    for await (const piece of body as unknown as AsyncIterable<Uint8Array>) {
      vi.advanceTimersByTime(50_000)
      sent += Buffer.from(piece).toString()
    }
    const pieces = [...sent].values()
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

  const silent: typeof fetch = (_url, { signal } = {}) =>
    new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
  const request = new GmailClient(silent, 60_000).request(caller, '/profile')
  const outcome = expect(request).rejects.toThrow('Google did not respond in time. Please try again.')
  await vi.advanceTimersByTimeAsync(60_000)
  await outcome
})

test('when Google has had enough, the account asks for nothing more for a minute', async () => {
  const answers = [new Response(null, { status: 429 }), Response.json({}), Response.json({})]
  const fetcher = vi.fn<typeof fetch>(async () => answers.shift() ?? Response.error())
  const client = new GmailClient(fetcher, 60_000)
  await expect(client.request(caller, '/messages/send')).rejects.toThrow(GmailHttpError)
  const waiting = client.request(caller, '/profile')
  await client.request({ ...caller, accountId: 'b' }, '/profile')
  await vi.advanceTimersByTimeAsync(59_999)
  expect(fetcher).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(1)
  await waiting
  expect(fetcher).toHaveBeenCalledTimes(3)
})
