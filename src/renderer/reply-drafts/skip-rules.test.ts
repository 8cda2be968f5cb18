import { expect, test } from 'vitest'
import { makeMessage } from '../testing/make-message.ts'
import { isNoReplyAddress, MAX_REPLY_MAIL_AGE_MS, replySkipReason } from './skip-rules.ts'

test.each([
  [{ date: 0, bulk: { listPost: true } }, undefined],
  [{ date: -1 }, 'old'],
  [{ date: -1, messageId: '' }, 'no-id'],
  [{ from: { email: 'ME@example.org' } }, 'own'],
  [{ category: 'updates' }, 'category'],
  [{ bulk: { listId: 'news' } }, 'bulk'],
  [{ from: { email: 'no-reply@example.org' } }, 'no-reply']
] as const)('%j is skipped as %s', (fields, reason) => {
  const facts = { selfEmails: new Set(['me@example.org']), now: MAX_REPLY_MAIL_AGE_MS }
  expect(replySkipReason({ mail: makeMessage(fields), ...facts })).toBe(reason)
})

test('machines are told from people by whole words before the at sign', () => {
  const machines = ['NoReply', 'do_not_reply', 'info+alerts', 'team.notifications2', 'bounces', 'noreply7']
  const people = ['digestif', 'alerta', 'reply', 'noreplyx']
  expect([...machines, ...people].filter((name) => isNoReplyAddress(`${name}@no-reply.test`))).toEqual(machines)
})
