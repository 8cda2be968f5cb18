/*
 * Runs the real callback listener and sends it HTTP requests, checking the page each one gets and
 * what becomes of the code promise. A new Gmail listener is started before each test and closed
 * after it; the tests reach it through the shared callback and controller, which start overwrites.
 */
import { request } from 'node:http'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type OAuthCallback, startOAuthCallback } from './oauth-callback.ts'

const texts = { received: 'Received.', declined: 'Declined.' }
const INVALID_STATE = 'Invalid sign-in state. Return to Pelliwick and try again.'
const UNFINISHED = 'Sign-in did not finish. Return to Pelliwick to try again.'

let controller: AbortController
let callback: OAuthCallback
const start = async (provider: 'gmail' | 'outlook') => {
  controller = new AbortController()
  callback = await startOAuthCallback({ provider, state: 'right', signal: controller.signal, texts })
}
beforeEach(() => start('gmail'))
afterEach(() => callback.close())

/** Sends what a browser never would, too. */
const visit = (path: string, { method = 'GET', host }: { method?: string; host?: string } = {}) =>
  new Promise<readonly [number | undefined, string]>((resolve, reject) => {
    const { port, host: ownHost } = new URL(callback.redirectUri)
    const options = { host: '127.0.0.1', port, path, method, headers: { Host: host ?? ownHost } }
    request(options, async (response) => resolve([response.statusCode, await text(response)]))
      .on('error', reject)
      .end()
  })

// Each row breaks one condition: an unparsable address, the method, the path, a Host without the
// port, then the state. An access_denied with the wrong state must not end the sign-in either.
test.each([
  ['//[', {}, 400, 'Invalid callback.'],
  ['/?state=right&code=c', { method: 'POST' }, 404, 'Not found.'],
  ['/favicon.ico?state=right&code=c', {}, 404, 'Not found.'],
  ['/?state=right&code=c', { host: 'localhost' }, 404, 'Not found.'],
  ['/?state=wrong&code=c', {}, 400, INVALID_STATE],
  ['/?state=wrong&error=access_denied', {}, 400, INVALID_STATE],
  ['/?code=c', {}, 400, INVALID_STATE]
] as const)('%s %j is turned away, and the sign-in waits on', async (path, options, status, page) => {
  expect(await visit(path, options)).toEqual([status, page])
  // The same listener still accepts the right request, so the one before has settled nothing.
  expect(await visit('/?state=right&code=c')).toEqual([200, 'Received.'])
  expect(await callback.code).toBe('c')
})

// An error outweighs a code sent with it, and 8193 characters is one more than the limit of 8192.
test.each([
  ['/?state=right&error=access_denied', 'Declined.'],
  ['/?state=right&error=server_error&code=c', 'Authorization failed. Please try again.'],
  ['/?state=right', 'Authorization failed. Please try again.'],
  [`/?state=right&code=${'c'.repeat(8193)}`, 'Authorization failed. Please try again.']
])('%.40s ends the sign-in', async (path, message) => {
  expect(await visit(path)).toEqual([400, UNFINISHED])
  // After a failure the listener still answers, but even the right state is refused.
  expect(await visit('/?state=right&code=c')).toEqual([400, INVALID_STATE])
  await expect(callback.code).rejects.toThrow(message)
})

test('Microsoft sends the browser to "localhost"', async () => {
  // start replaces callback, so afterEach would no longer reach the Gmail listener.
  callback.close()
  await start('outlook')
  expect(callback.redirectUri).toMatch(/^http:\/\/localhost:\d+\/$/)
  expect((await visit('/?state=right&code=c', { host: callback.redirectUri.slice(7, -1) }))[0]).toBe(200)
})

test('a cancel ends the wait and the listener', async () => {
  controller.abort()
  await expect(callback.code).rejects.toThrow('Sign-in was cancelled.')
  await expect(visit('/?state=right&code=c')).rejects.toThrow()
})
