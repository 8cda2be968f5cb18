import { createServer, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { checkResolvedAddresses } from './check-host.ts'
import { type FetchImageOptions, fetchProxiedImage } from './fetch-image.ts'

// Against a real server on this computer, which the test allows.

const ANSWERS: Readonly<Record<string, (response: ServerResponse) => void>> = {
  '/svg': (response) => response.writeHead(200, { 'Content-Type': 'Image/SVG+xml; charset=utf-8' }).end('<svg/>'),
  '/page': (response) => response.writeHead(200, { 'Content-Type': 'text/html' }).end('<p>'),
  '/gone': (response) => response.writeHead(404, { 'Content-Type': 'image/png' }).end(),
  '/nowhere': (response) => response.writeHead(302).end(),
  '/ftp': (response) => response.writeHead(302, { Location: 'ftp://example.com/' }).end(),
  '/login': (response) => response.writeHead(302, { Location: `http://a:b@pictures.example:${port}/svg` }).end(),
  '/inside': (response) => response.writeHead(302, { Location: 'http://router/' }).end(),
  '/slow': (response) => response.writeHead(200, { 'Content-Type': 'image/png' }).write('x'),
  '/large': (response) => {
    // However the bytes are split on the way, the running total ends at 60 + 41 = 101, one over
    // the cap of 100 that fetchImage sets. '/full' stops at exactly 100 and passes.
    response.writeHead(200, { 'Content-Type': 'image/png' }).write('x'.repeat(60))
    response.end('x'.repeat(41))
  },
  '/full': (response) => response.writeHead(200, { 'Content-Type': 'image/png' }).end('x'.repeat(100))
}

let server: Server
let port: number
beforeAll(async () => {
  server = createServer(({ url = '', headers }, response) => {
    // Turns a leaked user name or password into a failed fetch, which the password test would
    // notice.
    if (headers.authorization) return void response.writeHead(401).end()
    // '/hops/3' leads to '/hops/2', '/hops/1' and then '/svg', so the number is the count of
    // redirects before the image.
    const hops = /^\/hops\/(\d+)$/.exec(url)?.[1]
    if (hops === undefined) ANSWERS[url]?.(response)
    else response.writeHead(301, { Location: hops === '1' ? '/svg' : `/hops/${Number(hops) - 1}` }).end()
  })
  // Port 0 lets the system choose a free port, which can be read once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  port = (server.address() as AddressInfo).port
})
afterAll(() => {
  // close() waits for open connections, and '/slow' never ends its answer, so they are cut first.
  server.closeAllConnections()
  server.close()
})

/**
 * The options are spread last so that a test can replace any default. Port 80 is allowed as well,
 * or '/inside' would fail on its port before its host name is judged.
 */
function fetchImage(path: string, options: FetchImageOptions = {}, user = '') {
  return fetchProxiedImage(`http://${user}pictures.example:${port}${path}`, {
    ports: { 'http:': [port, 80], 'https:': [] },
    // The name exists nowhere else: only the pinned address can lead to the server.
    checkHost: (target) =>
      checkResolvedAddresses(target, { resolve: async () => ['127.0.0.1'], isAllowedAddress: () => true }),
    maxBytes: 100,
    ...options
  })
}

test('an image comes with its plain type, over up to three redirects', async () => {
  const { contentType, body } = await fetchImage('/hops/3')
  expect(contentType).toBe('image/svg+xml')
  expect(Buffer.from(body).toString()).toBe('<svg/>')
  expect((await fetchImage('/full')).body).toHaveLength(100)
})

test('a password in an address is never sent, on any hop', async () => {
  // Both hops carry credentials: admin:secret in the first address and a:b in the redirect. Node
  // would send either as an Authorization header if it were left in the URL.
  expect((await fetchImage('/login', {}, 'admin:secret@')).contentType).toBe('image/svg+xml')
})

test.each([
  ['/hops/4', 'The image link has too many redirects'],
  ['/page', 'The link is not an image'],
  ['/gone', 'The image server answered 404'],
  ['/nowhere', 'The image server answered 302'],
  ['/ftp', 'The image link redirects to an unsupported scheme'],
  ['/inside', 'The image host is on the local network'],
  ['/large', 'The image is too large']
])('%s: %s', async (path, message) => {
  await expect(fetchImage(path)).rejects.toThrow(message)
})

test('an image that never ends, or a look-up, is given up in time', async () => {
  // The head and one byte arrive at once, so the deadline strikes while the body is being read.
  await expect(fetchImage('/slow', { timeoutMs: 50 })).rejects.toThrow()
  // This checkHost never settles; the rejection comes from untilAborted, which passes on the
  // deadline's own reason.
  await expect(fetchImage('/svg', { timeoutMs: 50, checkHost: () => new Promise(() => {}) })).rejects.toThrow('timeout')
})

test('a name with one private address is refused', async () => {
  const target = new URL('http://example.com/')
  const resolve = (...addresses: readonly string[]) => ({ resolve: async () => addresses })
  // The public address comes first, so looking at just the one to be pinned would let this host
  // through.
  await expect(checkResolvedAddresses(target, resolve('8.8.8.8', '10.0.0.1'))).rejects.toThrow('not a public address')
  // every() is true for an empty list, so it takes the separate test for a missing first address
  // to refuse this.
  await expect(checkResolvedAddresses(target, resolve())).rejects.toThrow('not a public address')
  expect(await checkResolvedAddresses(target, resolve('2606:4700::1111', '8.8.8.8'))).toEqual({
    address: '2606:4700::1111',
    family: 6
  })
})
