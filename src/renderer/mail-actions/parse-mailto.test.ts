/*
 * Runs `parseMailto` on whole links; a case lists only the fields it fills, and `NOTHING` makes
 * the test demand that the others are empty.
 */
import { expect, test } from 'vitest'
import { parseMailto } from './parse-mailto.ts'

const NOTHING = { to: '', cc: '', bcc: '', subject: '', body: '' }

// In the last case `%E4%BD` stays as written, since a three-byte character is cut short by the
// `!`, yet `%41` after it still becomes `A` and `%ZZ` is left alone.
test.each([
  ['MAILTO:ann%40a.test,%20bob@a.test', { to: 'ann@a.test, bob@a.test' }],
  [
    'mailto:?to=ann@a.test&CC=bob@a.test,&bcc=%3Ccat@a.test%3E',
    { to: 'ann@a.test', cc: 'bob@a.test', bcc: '<cat@a.test>' }
  ],
  ['mailto:a+b@a.test?subject=&subject=1+1%3F&subject=2', { to: 'a+b@a.test', subject: '1+1?' }],
  ['mailto:?body=a%0D%0Ab%0Dc=d?e&other=x&alone', { body: 'a\nb\nc=d?e' }],
  ['mailto:ann@a.test%0D%0Abob@a.test?subject=a%0Ab', { to: 'ann@a.test, bob@a.test', subject: 'a b' }],
  ['mailto:?subject=%E4%BD%A0%E5%A5%BD%E4%BD!%41%ZZ', { subject: '你好%E4%BD!A%ZZ' }]
])('%s', (address, fields) => {
  expect(parseMailto(address)).toEqual({ ...NOTHING, ...fields })
})
