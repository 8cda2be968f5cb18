import { expect, test } from 'vitest'
import { beforeHalvedSecret, wholeWordsOf } from './halved-secrets.ts'

test.each([
  ['Card 4111 1111 11', '11 1111, thanks', 'Card '],
  ['Card ４１１１ 1111\u200b 11', '11 1111', 'Card '],
  ['The password is hunt', 'er22', 'The password is '],
  ['Here: -----BEGIN PRIVATE KEY-----\nAAAA', `${'A'.repeat(3000)}\n-----END PRIVATE KEY-----`, 'Here: '],
  ['Card 4111 1111 1111 1111，order 12', '34, card 4111 1111 1111 1111', 'Card 4111 1111 1111 1111，order 12']
])('cut after %j', (kept, rest, told) => {
  expect(beforeHalvedSecret(kept, rest)).toBe(told)
})

test.each([
  ['Card 4111 1111 11…', 'Card…'],
  ['Open https://a.test/?token=abc…', 'Open…'],
  ['Here: -----BEGIN PRIVATE KEY----- AAAA BB…', 'Here: …'],
  ['您的验证码是４８２…', '您的验证码是…'],
  ['Order 4711', 'Order 4711']
])('the preview %j is told as %j', (snippet, told) => {
  expect(wholeWordsOf(snippet)).toBe(told)
})
