/*
 * Covers what image loading decides without a network: which addresses are public, which links may
 * be opened, what a proxy address stands for and in what order queued tasks run. The tables favour
 * values next to a range's edge and unusual spellings of the same address.
 */
import { expect, test } from 'vitest'
import { checkLink } from './image-link.ts'
import { limitConcurrency } from './limit-concurrency.ts'
import { mediaProxyTarget } from './media-address.ts'
import { isPublicAddress } from './public-address.ts'

test.each([
  '8.8.8.8',
  '198.18.0.1',
  '172.32.0.1',
  '100.128.0.1',
  '2606:4700::1111',
  '::ffff:8.8.8.8',
  '::ffff:808:808'
])('%s is public', (address) => {
  expect(isPublicAddress(address)).toBe(true)
})

test.each([
  '0.0.0.0',
  '10.1.2.3',
  '100.64.0.1',
  '127.0.0.1',
  '169.254.169.254',
  '172.31.255.255',
  '192.88.99.1',
  '192.168.0.1',
  '255.255.255.255',
  '::1',
  '::ffff:127.0.0.1',
  '::ffff:a00:1',
  '::7f00:1',
  '64:ff9b::7f00:1',
  '64:ff9b:1::1',
  '2001::1',
  '2002:7f00:1::',
  'fd00::1',
  'fe80::1',
  'fe80::1%eth0',
  'ff02::1',
  'localhost',
  ''
])('%j is not public', (address) => {
  expect(isPublicAddress(address)).toBe(false)
})

test.each([
  'http://example.com/',
  'http://example.com:8080/',
  'https://example.com:8443/',
  'http://home.example.com/',
  'http://8.8.8.8/'
])('%s may be fetched', (address) => {
  expect(() => checkLink(new URL(address))).not.toThrow()
})

const LOCAL = 'The image host is on the local network'
test.each([
  ['http://example.com:25/', 'The image link uses port 25, which the proxy does not open'],
  ['https://example.com:80/', 'The image link uses port 80, which the proxy does not open'],
  ['http://router/', LOCAL],
  ['http://printer.LOCAL./', LOCAL],
  ['http://nas.home.arpa/', LOCAL],
  ['http://10.0.0.1.nip.io/', LOCAL],
  ['http://0x7f000001/', LOCAL],
  ['http://2130706433/', LOCAL],
  ['http://[::1]/', LOCAL],
  ['http://[::ffff:127.0.0.1]/', LOCAL]
])('%s may not', (address, message) => {
  expect(() => checkLink(new URL(address))).toThrow(message)
})

// Padding, a slash or a query falls outside the pattern. 'aHR0c' has 5 characters, and a remainder
// of 1 after division by 4 can't be base64. '_w' passes both checks, so its null comes from the
// strict UTF-8 decoder.
test.each([
  ['mail-media://image/aHR0cDovL2EuZXhhbXBsZS_DpA', 'http://a.example/ä'],
  ['mail-media://image/aHR0cDovL2E=', null],
  ['mail-media://image/aHR0cDovL2E/', null],
  ['mail-media://image/aHR0cDovL2E?x', null],
  ['mail-media://image/aHR0c', null],
  ['mail-media://image/_w', null],
  ['mail-media://image/', null],
  ['mail-media://other/aHR0cDovL2E', null]
])('%s stands for %s', (address, target) => {
  expect(mediaProxyTarget(address)).toBe(target)
})

test('tasks wait in line, and leave it when nobody wants them any more', async () => {
  const limit = limitConcurrency(1)
  const done: string[] = []
  let finishFirst = () => {}
  const first = limit(() => new Promise<void>((resolve) => (finishFirst = resolve)))
  const caller = new AbortController()
  const abandoned = limit(async () => void done.push('abandoned'), caller.signal)
  // A task that throws must still hand on its place, or the last one would wait forever.
  const failing = limit(async () => {
    done.push('failing')
    throw new Error('no')
  })
  const last = limit(async () => void done.push('last'))

  caller.abort(new Error('gave up'))
  await expect(abandoned).rejects.toThrow('gave up')
  expect(done).toEqual([])
  // limit starts even the first task a moment later, not during the call. The awaits above give it
  // time to replace the empty finishFirst; called too early, that would leave the first task
  // hanging.
  finishFirst()
  await first
  await expect(failing).rejects.toThrow('no')
  await last
  expect(done).toEqual(['failing', 'last'])
})
