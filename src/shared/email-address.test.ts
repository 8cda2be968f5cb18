import { expect, test } from 'vitest'
import { isValidEmail } from './email-address.ts'

test.each([
  [true, 'ann@mail.test'],
  [true, "  o'neil+tag@sub.mail.test  "],
  [true, `${'a'.repeat(64)}@mail.test`],
  [false, `${'a'.repeat(65)}@mail.test`],
  [true, 'ann@mail.xn--p1ai'],
  [true, `a@${`${'b'.repeat(61)}.`.repeat(4)}test`],
  [false, `a@${`${'b'.repeat(62)}.`.repeat(4)}tests`],
  [true, 'ann@bücher.test'],
  [false, 'ann@bücher.test/path'],
  [false, 'ann@mail.test’'],
  [false, 'ann@mail'],
  [false, 'ann@mail.t'],
  [false, 'ann@-mail.test'],
  [false, 'ann..b@mail.test'],
  [false, '.ann@mail.test'],
  [false, 'ann b@mail.test'],
  [false, '@mail.test'],
  [false, '']
])('%s: %s', (valid, email) => {
  expect(isValidEmail(email)).toBe(valid)
})
