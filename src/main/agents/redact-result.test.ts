/*
 * Feeds lookup results of several shapes through `redactResult` and compares the whole object that
 * comes back, so that an id or date changed by mistake fails as surely as a secret left in.
 */
import { expect, test } from 'vitest'
import { redactResult } from './redact-result.ts'

const CODE = '[redacted code]'

// Nothing beside 482913 in the preview calls it a code; the subject does. 4829130 stays because a
// digit follows the match, whereas Chinese characters next to the code must not shield it. The
// order number in `other` stays since each mail is searched alone.
test('the subject tells what the number in the text is, for all texts of that mail and no other', () => {
  const other = { subject: 'Order 482913', preview: 'Shipped' }
  const mail = { id: 'a:482913', subject: 'Your verification code', preview: '482913 expires soon' }
  const summarized = { ...mail, summary: ['Use 482913, not 4829130', '请输入482913登录'] }
  expect(redactResult({ total: 2, emails: [summarized, other] })).toEqual({
    total: 2,
    emails: [
      { ...mail, preview: `${CODE} expires soon`, summary: [`Use ${CODE}, not 4829130`, `请输入${CODE}登录`] },
      other
    ]
  })
})

// Only the mail's subject marks 2026 as a code, yet the to-do's title must lose it too.
test('ids and dates stay, though a code looks like their year', () => {
  const todo = { title: 'Type 2026', due: '2026-01-02T10:00:00Z', mailId: 'a:INBOX:2026' }
  const result = { total: 1, todos: [{ ...todo, mail: { subject: 'PIN: 2026', date: todo.due } }] }
  expect(redactResult(result)).toEqual({
    total: 1,
    todos: [{ ...todo, title: `Type ${CODE}`, mail: { subject: `PIN: ${CODE}`, date: todo.due } }]
  })
})

// Full-width digits and a zero-width space must not hide a code. The last row holds no secret, so
// its full-width comma has to come back as it was.
test.each([
  ['Login code: ４８２９１３', `Login code: ${CODE}`],
  ['Login code: 482\u200b913', `Login code: ${CODE}`],
  ['The password is s3cret!x', 'The password is [redacted password]'],
  ['…and 2 more，好', '…and 2 more，好']
])('%s reaches the agent as %s, in a mail or outside one', (text, told) => {
  expect(redactResult({ subject: 'Hi', text })).toEqual({ subject: 'Hi', text: told })
  expect(redactResult({ mailboxes: [{ name: text }] })).toEqual({ mailboxes: [{ name: told }] })
})
