import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type AiServiceServer, startAiService } from '../../../e2e/servers/ai-service.ts'
import { refusal } from '../../../e2e/servers/model.ts'
import type { SyncAccess } from './sync-access.ts'
import { SyncClient } from './sync-client.ts'
import { registerSyncIpc } from './sync-requests.ts'

const KIND = 'reply-drafts'

let service: AiServiceServer
let token: string
beforeEach(async () => {
  service = await startAiService()
  token = service.openSession(service.addUser('mara@example.com')).token
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => service.stop())

/**
 * Registers anew on each call, so an override in `access` holds for that call alone. A channel
 * nobody registered gives undefined.
 */
async function request(channel: string, args: readonly unknown[], access: Partial<SyncAccess> = {}): Promise<unknown> {
  const handlers = new Map<string, (...args: unknown[]) => unknown>()
  registerSyncIpc(
    { handle: (name, handler) => void handlers.set(name, handler as never) },
    {
      serviceUrl: service.url,
      // Written with a blank and capitals, so that the account in an answer shows whether the
      // address was normalised.
      currentSession: () => ({ url: service.url, token, email: ' Mara@Example.com' }),
      endSession() {},
      onSessionChange() {},
      ...access
    }
  )
  return handlers.get(channel)?.({}, ...args)
}

/**
 * The empty wrapper `{"text":""}` takes 11 characters, so a length of 65,536 gives 65,525 times
 * "x" and JSON of exactly 65,536.
 */
const ofLength = (length: number) => ({ text: 'x'.repeat(length - '{"text":""}'.length) })
const TWO = [
  { key: 'a', data: ofLength(65_536) },
  { key: 'b', deleted: true }
]

test('what is pushed is acknowledged and pulled, under the name of the account', async () => {
  const account = `${service.url}\nmara@example.com`
  const items = [
    { key: 'a', version: 1, deleted: false },
    { key: 'b', version: 2, deleted: true }
  ]
  expect(await request('sync:push', [KIND, TWO])).toEqual({ ok: true, account, items })
  expect(await request('sync:pull', [KIND, 0])).toEqual({
    ok: true,
    account,
    items: [{ ...items[0], ...TWO[0] }, items[1]],
    cursor: 2,
    more: false,
    reset: false
  })
})

// Each row breaks one rule: an unknown kind, a fractional cursor, a key given twice, a deletion
// that carries data, a key with path characters, an item one character too long, and 101 changes
// at once.
test.each([
  ['sync:pull', ['calendars', 0]],
  ['sync:pull', [KIND, 1.5]],
  ['sync:push', [KIND, [TWO[1], TWO[1]]]],
  ['sync:push', [KIND, [{ key: 'a', deleted: true, data: {} }]]],
  ['sync:push', [KIND, [{ key: '../a', deleted: true }]]],
  ['sync:push', [KIND, [{ key: 'a', data: ofLength(65_537) }]]],
  ['sync:push', [KIND, Array.from({ length: 101 }, (_, n) => ({ key: `${n}`, deleted: true }))]]
])('%s refuses arguments %#', async (channel, args) => {
  await expect(request(channel, args)).rejects.toThrow('This sync request was not valid.')
  expect(service.requests).toEqual([])
})

// A 403 signs out when the service itself refuses, but not when some network's HTML page carries
// the same status. The last row acknowledges the pushed keys in the wrong order.
test.each([
  [refusal(403), 'signed-out'],
  [refusal(404), 'unavailable'],
  [refusal(409), 'limit'],
  [refusal(413), 'too-large'],
  [refusal(429), 'rate'],
  [refusal(500), 'failed'],
  [new Response('<html>Hotel Wi-Fi</html>'), 'failed'],
  [new Response('<html>Blocked</html>', { status: 403 }), 'failed'],
  [new Response(null, { status: 307, headers: { Location: '/elsewhere' } }), 'failed'],
  [Response.json({ items: ['b', 'a'].map((key) => ({ key, version: 1, deleted: false })) }), 'failed']
])('answer %# is an outcome, and only a refused session signs out', async (answer, reason) => {
  service.sync.intercept = () => answer
  const endSession = vi.fn()
  expect(await request('sync:push', [KIND, TWO], { endSession })).toEqual({ ok: false, reason })
  expect(endSession.mock.calls).toEqual(reason === 'signed-out' ? [[token, expect.any(Error)]] : [])
})

test('without a service or a session nothing is asked', async () => {
  expect(await request('sync:pull', [KIND, 0], { serviceUrl: null })).toEqual({ ok: false, reason: 'off' })
  expect(await request('sync:pull', [KIND, 0], { currentSession: () => null })).toMatchObject({ reason: 'signed-out' })
  expect(service.requests).toEqual([])
})

test('the time limit covers an answer that stops in the middle', async () => {
  // Sends one brace and never closes the body. A limit that ended with the headers would leave the
  // pull waiting for ever.
  service.sync.intercept = () => new Response(new ReadableStream({ start: (body) => body.enqueue(Buffer.from('{')) }))
  const client = new SyncClient({ url: service.url, token, timeoutMs: 200 })
  await expect(client.pull(KIND, 0)).rejects.toThrow('Sync failed: timeout.')
})
