/*
 * Checks the rules that the Gmail code counts on: what a request costs, how long the quota makes
 * it wait, which cursors are accepted, which reason of a refusal wins and where reading an answer
 * stops. Times are passed in as numbers and answers are built in memory, so neither a clock nor a
 * network is needed.
 */
import { expect, test } from 'vitest'
import { decodeCursor, encodeCursor, historyCursorSchema } from './cursors.ts'
import { forbiddenMessage } from './gmail-errors.ts'
import { GmailQuota, quotaUnits } from './gmail-quota.ts'
import { readJson, readRefusal } from './json-response.ts'

// The query is cut off before the lookup, and a path that isn't in the table costs as much as
// reading a message.
test.each([
  ['/messages?q=a/modify', 5],
  ['/messages/send', 100],
  ['/messages/1f?format=raw', 20],
  ['/history?startHistoryId=1', 2]
])('%s costs %i units', (path, units) => {
  expect(quotaUnits(path)).toBe(units)
})

test('a request waits until just enough of the last minute has passed', () => {
  const quota = new GmailQuota()
  expect([quota.reserve(2000, 0), quota.reserve(2000, 10_000), quota.reserve(500, 20_000)]).toEqual([0, 0, 0])
  // All 4500 units are taken. For 5 more the first 2000 must expire, at 60,000; for 2001 the
  // second reservation must go as well, at 70,000.
  expect([quota.reserve(5, 30_000), quota.reserve(2001, 30_000)]).toEqual([30_000, 40_000])
  // A reservation exactly a minute old no longer counts, and the two refused requests took
  // nothing.
  expect([quota.reserve(2000, 60_000), quota.reserve(1, 60_000)]).toEqual([0, 10_000])
})

const cursor = { v: 1 as const, accountId: 'a', folder: 'INBOX', historyId: '7', arrivedIds: ['1f'], refiledIds: [] }

test('a cursor comes back as it was, and nothing else passes for one', () => {
  const text = encodeCursor('history', cursor)
  const decode = (value: string) => decodeCursor('history', value, historyCursorSchema)
  expect(decode(text)).toEqual(cursor)
  // Built by hand, so that a cursor with another version can be tried.
  const encode = (value: object) => `gmail-history:${Buffer.from(JSON.stringify(value)).toString('base64url')}`
  const others = [
    '',
    'gmail-history:',
    `${text}=`,
    `${text} `,
    text.replace('history', 'page'),
    encode({ ...cursor, v: 2 })
  ]
  expect(others.map(decode)).toEqual(others.map(() => undefined))
  const arrivedIds = Array.from({ length: 10_000 }, (_, index) => `${index}`.padStart(20, '0'))
  expect(() => encodeCursor('history', { ...cursor, arrivedIds })).toThrow('Too many mail changes arrived at once.')
})

const refusals = (...reasons: readonly string[]) =>
  Response.json({ error: { errors: reasons.map((reason) => ({ reason })) } })

// Rank beats position in the first case. In the second, `domainPolicy` comes after the 100 reasons
// that are looked at.
test.each([
  [refusals('rateLimitExceeded', 'dailyLimitExceeded'), 'Gmail daily API quota is exhausted.'],
  [refusals(...Array<string>(100).fill('other'), 'domainPolicy'), 'Google refused this Gmail request (HTTP 403).'],
  [new Response('<html>'), 'Google refused this Gmail request (HTTP 403).'],
  [Response.json({ error: 'forbidden' }), 'Google refused this Gmail request (HTTP 403).']
])('a refusal tells its most telling reason (%#)', async (response, message) => {
  expect(forbiddenMessage((await readRefusal(response)).reason)).toContain(message)
})

test('an answer is read no further than allowed', async () => {
  let sent = 0
  const endless = () =>
    new ReadableStream({
      pull(controller) {
        sent += 1000
        controller.enqueue(new Uint8Array(1000))
      }
    })
  const tooLarge = 'This mail response is too large to open here.'
  await expect(readJson(new Response(endless(), { headers: { 'Content-Length': '5001' } }), 5000)).rejects.toThrow(
    tooLarge
  )
  // The declared length is enough to refuse, but a stream may fetch one piece before anybody
  // reads.
  expect(sent).toBeLessThanOrEqual(1000)
  await expect(readJson(new Response(endless()), 5000)).rejects.toThrow(tooLarge)
  // The count goes on from above: reading stops at the sixth piece, when 6000 bytes exceed 5000.
  expect(sent).toBeLessThan(10_000)
  await expect(readJson(new Response('{"a":'), 5000)).rejects.toThrow('Google returned an invalid mail response.')
  await expect(readJson(new Response(null), 5000)).rejects.toThrow('Google returned an empty mail response.')
})
