/*
 * Feeds codeIn a table of mails and checks that a code comes back if the mail names the expected
 * request, and null otherwise.
 */
import { expect, test } from 'vitest'
import { codeIn } from './code-mail.ts'

const OURS = 'X-Pelliwick-Request: 0a1b2c3d\r\n'

test.each([
  ['a folded header in capitals', { headers: 'x-pelliwick-request:\r\n\t0A1B2C3D\r\n' }, '123456'],
  ['a line of the text', { text: 'Hello\r\n Request : 0a1b2c3d \r\nBye' }, '123456'],
  ['a line in Chinese', { text: '请求编号：0a1b2c3d' }, '123456'],
  ['a longer number before the code', { headers: OURS, subject: 'Case 7654321: code 123456' }, '123456'],
  [
    'another request, whatever the text says',
    { headers: 'X-Pelliwick-Request: ffffffff', text: 'Request: 0a1b2c3d' },
    null
  ],
  ['a line in lower case', { text: 'request: 0a1b2c3d' }, null],
  ['a longer reference', { text: 'Request: 0a1b2c3d4' }, null],
  ['a subject without a code', { headers: OURS, subject: 'Code 12345' }, null]
])('a mail with %s', (_name, mail, code) => {
  // The row is spread last and replaces just the fields it names, so a row without a subject keeps
  // the one with 123456.
  expect(codeIn({ uid: 1, subject: '123456 is your code', headers: '', ...mail }, '0a1b2c3d')).toBe(code)
})
