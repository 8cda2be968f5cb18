/*
 * Runs a table of addresses through `parseApiUrl`: accepted ones come back in lower-case host form
 * without default port or trailing slash, refused ones as null.
 */
import { expect, test } from 'vitest'
import { parseApiUrl } from './api-url.ts'

test.each([
  [' https://API.Maker.test:443/v1/ ', 'https://api.maker.test/v1'],
  ['https://maker.test/', 'https://maker.test'],
  ['http://localhost:8000', 'http://localhost:8000'],
  ['http://[::1]:8000/', 'http://[::1]:8000'],
  ['http://maker.test', null],
  ['https://user@maker.test', null],
  ['https://maker.test/?', null],
  ['https://maker.test/#a', null],
  ['ftp://maker.test', null],
  ['maker.test', null]
])('%j gives %j', (raw, url) => {
  expect(parseApiUrl(raw)).toBe(url)
})
