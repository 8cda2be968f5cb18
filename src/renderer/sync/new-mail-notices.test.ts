/*
 * Checks which new mail is announced and how the notices read. Most tests pass made-up rows with a
 * shared context to the function that builds the notices and compare titles, bodies and mail ids.
 * One test looks instead at the sync states before and after, which decide whether mail counts as
 * newly arrived.
 */
import { expect, test } from 'vitest'
import { makeMessage } from '../testing/make-message.ts'
import { arrivedSinceLastSync, newMailNotifications } from './new-mail-notices.ts'

const context = { enabled: true, focused: false, selfEmails: ['me@example.org'], now: 1000 }
/**
 * The empty snippet leaves the subject as the whole body of a notice.
 */
const from = (name: string, uid: number) =>
  makeMessage({ uid, from: { name, email: `${name.trim()}@example.org` }, snippet: '' })

test('the three newest get a notice each, the others one together', () => {
  const rows = ['A', 'B', 'C', 'D', 'E'].map((name, index) => from(name, index + 1))
  expect(newMailNotifications(rows, context)).toEqual([
    { title: 'E', body: 'Message 5', mailId: 'account:INBOX:1:5' },
    { title: 'D', body: 'Message 4', mailId: 'account:INBOX:1:4' },
    { title: 'C', body: 'Message 3', mailId: 'account:INBOX:1:3' },
    { title: '2 more new messages', body: 'From B and A' }
  ])
})

// The title counts mails and the body names senders, so two mails from A give "2 more" but one
// name. Past three names the rest become a number: six senders give three names and "3 others".
test.each([
  [['A'], '1 more new message', 'From A'],
  [['A', 'A'], '2 more new messages', 'From A'],
  [['A', 'B', 'C', 'D'], '4 more new messages', 'From D, C, B and 1 other'],
  [['A', 'B', 'C', 'D', 'E', 'F'], '6 more new messages', 'From F, E, D and 3 others']
])('further mail from %j is summed up as %j, %j', (names, title, body) => {
  // These are newer than the mail from `names`, so they take the three single notices and leave
  // exactly that mail to the summary.
  const newest = [7, 8, 9].map((uid) => from('Newest', uid))
  const notices = newMailNotifications([...names.map((name, index) => from(name, index + 1)), ...newest], context)
  expect(notices.at(-1)).toEqual({ title, body })
})

test('only unread inbox mail from others that is not asleep is announced, and only to who looks away', () => {
  // At now 1000 the first mail's snooze has just ended, while the second sleeps until 1001. The
  // last comes from the user's own address in other capitals, which must still be recognised.
  const news = [
    makeMessage({ uid: 1, snoozeUntil: 1000 }),
    makeMessage({ uid: 2, snoozeUntil: 1001 }),
    makeMessage({ uid: 3, folder: 'Sent' }),
    makeMessage({ uid: 4, flags: { seen: true, flagged: false, answered: false } }),
    makeMessage({ uid: 5, from: { email: 'Me@Example.org' } })
  ]
  expect(newMailNotifications(news, context).map(({ mailId }) => mailId)).toEqual(['account:INBOX:1:1'])
  expect(newMailNotifications(news, { ...context, focused: true })).toEqual([])
  expect(newMailNotifications(news, { ...context, enabled: false })).toEqual([])
})

test('a notice always has a title and a first line, and neither grows too long', () => {
  const nobody = makeMessage({ from: { email: '' }, subject: ' ', snippet: '' })
  expect(newMailNotifications([nobody], context)).toMatchObject([{ title: 'Unknown sender', body: '(no subject)' }])
  // The name has 109 characters and is cut at the space after the first 78. The snippet shrinks
  // from 396 to 297 characters once its double spaces are collapsed, still well over the limit of
  // 180.
  const long = makeMessage({
    from: { name: `${'n'.repeat(78)} ${'n'.repeat(30)}`, email: 'a@b' },
    snippet: 'a  b'.repeat(99)
  })
  const [notice] = newMailNotifications([long], context)
  expect(notice?.title).toBe(`${'n'.repeat(78)}…`)
  expect(notice?.body).toHaveLength(180)
})

test('mail has arrived only when the inbox was cached before and is still numbered the same', () => {
  const state = { accountId: 'a', folder: 'INBOX', uidValidity: 1, highestUid: 1, lastSyncAt: 0 }
  // Passing the same state twice shows that neither a higher uid nor a later sync time is needed.
  expect(arrivedSinceLastSync(state, state)).toBe(true)
  expect(arrivedSinceLastSync(undefined, state)).toBe(false)
  expect(arrivedSinceLastSync(state, { ...state, uidValidity: 2 })).toBe(false)
})

test('one mail to three own addresses is told once', () => {
  // The copies differ by account but share message id, sender and date, which together identify a
  // letter.
  const copies = ['work', 'home', 'club'].map((accountId) => makeMessage({ accountId, uid: 1, messageId: '<one@x>' }))
  expect(newMailNotifications(copies, context)).toHaveLength(1)
})
