/*
 * Checks the rules around updates that need no updater: which address serves as the feed, whether
 * a build can replace itself, and what the user reads after a failure. They are plain functions of
 * their arguments, so tables of input and expected answer cover them.
 */
import { expect, test, vi } from 'vitest'
import { cleanUpdateError } from './clean-update-error.ts'
import { detectUpdateSupport, resolveUpdateUrl } from './update-feed.ts'

const given = (address: string) => ({ PELLIWICK_UPDATE_URL: address })

// With nothing set the default address holds. Spaces around an address and slashes at its end are
// dropped, and plain http passes for this computer only.
test.each([
  [{}, 'https://updates.pelliwick.example/desktop'],
  [given(' https://example.com/feed// '), 'https://example.com/feed'],
  [given('http://localhost:8080/'), 'http://localhost:8080'],
  [given('http://[::1]/x'), 'http://[::1]/x']
])('with %o updates come from %s', (environment, url) => {
  expect(resolveUpdateUrl(environment, true, '')).toEqual({ url })
})

test.each([
  'http://example.com/',
  'http://localhost.example.com/',
  'https://user@example.com/',
  'https://example.com/?channel=beta',
  'ftp://example.com/',
  'example.com'
])('%s is no feed', (address) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(resolveUpdateUrl(given(address), true, '')).toEqual({ url: null, reason: 'unconfigured' })
  // The same address as the build's own goes through the same check, which makes two warnings in
  // all.
  expect(resolveUpdateUrl({}, true, address)).toEqual({ url: null, reason: 'unconfigured' })
  expect(warn).toHaveBeenCalledTimes(2)
  warn.mockRestore()
})

const feed = { url: 'https://example.com' } as const
// The first row would pass as an AppImage with a good feed: not being packaged outweighs both.
test.each([
  ['development', false, 'linux', { APPIMAGE: '/x' }, feed],
  ['portable', true, 'win32', { PORTABLE_EXECUTABLE_DIR: 'D:\\' }, feed],
  ['package-format', true, 'linux', {}, feed],
  ['unconfigured', true, 'linux', { APPIMAGE: '/x' }, { url: null, reason: 'unconfigured' }],
  [null, true, 'linux', { APPIMAGE: '/x' }, feed],
  [null, true, 'darwin', {}, feed]
] as const)('%s: packaged %s on %s with %o', (reason, packaged, platform, environment, from) => {
  expect(detectUpdateSupport(packaged, platform, environment, from)).toBe(reason)
})

const UNREACHABLE = 'Could not reach the update server. Check your internet connection and try again.'

// Blank lines at the start are skipped and runs of spaces shrink to one. Of 300 characters 219
// stay, which makes 220 with the ellipsis.
test.each([
  [new Error('net::ERR_NETWORK_CHANGED'), UNREACHABLE],
  [new Error('net::ERR_NAME_NOT_RESOLVED'), UNREACHABLE],
  [new Error('socket hang up'), UNREACHABLE],
  [new Error('read ECONNRESET'), UNREACHABLE],
  [new Error('net::ERR_CERT_DATE_INVALID'), 'net::ERR_CERT_DATE_INVALID'],
  [new Error('HttpError: 404 \n"method: GET"'), 'No published update metadata was found on the update server yet.'],
  [new Error('sha512 checksum mismatch, expected x'), 'The downloaded update did not pass integrity verification.'],
  [new Error('\n  Disk   full \nat x'), 'Disk full'],
  [new Error('x'.repeat(300)), `${'x'.repeat(219)}…`],
  ['EACCES', 'EACCES'],
  [undefined, 'Could not check for updates.']
])('%s is told as: %s', (failure, message) => {
  expect(cleanUpdateError(failure)).toBe(message)
})
