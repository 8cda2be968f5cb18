/*
 * Pins down which Message-IDs replies can be threaded on, and which texts still hold a blank to
 * fill in.
 */
import { expect, test } from 'vitest'
import { hasReplyBlanks, hasThreadableMessageId } from './reply-rules.ts'

test.each([
  ['<a1@example.org>', true],
  ['  ', false],
  ['<gmail-18c@Pelliwick.invalid> ', false],
  ['<draft-7@local.pelliwick.invalid>', false]
])('replies to %j can be threaded: %s', (messageId, threadable) => {
  expect(hasThreadableMessageId(messageId)).toBe(threadable)
})

// A blank holds 1 to 120 characters, so 121 is one too many. In "[[name]]" the inner pair matches.
test.each([
  ['See you on [date].', true],
  ['An empty [] pair', false],
  ['[over two\nlines]', false],
  [`[${'x'.repeat(121)}]`, false],
  ['[[name]]', true]
])('%j has blanks: %s', (text, blanks) => {
  expect(hasReplyBlanks(text)).toBe(blanks)
})
