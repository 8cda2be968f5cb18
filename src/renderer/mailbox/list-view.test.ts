/*
 * Checks the list, the counters and the reminders against one shared set of rows, so that the
 * three can be compared on the same mail. Changing a row or its time can shift the expected values
 * in every test here. All times are relative to a fixed now, which is passed in, so the results
 * don't depend on the clock.
 */
import { expect, test } from 'vitest'
import { DEFAULT_FILTER, type ListTab, type MailFilter } from '../state/mail-filter.ts'
import type { View } from '../state/view.ts'
import { groupRows } from '../testing/group-rows.ts'
import { makeMessage } from '../testing/make-message.ts'
import { recentInboxActivity } from './inbox-activity.ts'
import { listTest } from './list-view.ts'
import { MailCounter } from './mail-counts.ts'

const now = Date.UTC(2026, 0, 2)
const seen = { seen: true, flagged: false, answered: false }
const HOUR = 3_600_000
/**
 * Messages 6, 5 and 4 share a thread across two accounts. Message 2 is snoozed until a millisecond
 * after now, so it still counts as snoozed. Message 1 lies in Sent and, at 90 hours, is too old
 * for the reminders.
 */
const rows = [
  makeMessage({ uid: 6, accountId: 'a', date: now - HOUR, labels: ['work'], threadId: 't1' }),
  makeMessage({ uid: 5, accountId: 'a', date: now - 2 * HOUR, threadId: 't1', snippet: 'See you on Friday' }),
  makeMessage({ uid: 4, accountId: 'b', date: now - 3 * HOUR, category: 'updates', threadId: 't1' }),
  makeMessage({ uid: 3, accountId: 'b', date: now - 4 * HOUR, category: 'updates', flags: seen, labels: ['work'] }),
  makeMessage({ uid: 2, accountId: 'a', date: now - 5 * HOUR, snoozeUntil: now + 1, labels: ['work'] }),
  makeMessage({ uid: 1, accountId: 'a', folder: 'Sent', date: now - 90 * HOUR, flags: seen })
]

/**
 * Gives the uids in the order of the rows, as nothing is sorted here. Sent of account a is the one
 * listed folder in every case.
 */
const list = (view: View, tab: ListTab = 'all', search = '', filter: Partial<MailFilter> = {}) =>
  rows
    .filter(
      listTest(view, tab, search, now, {
        filter: { ...DEFAULT_FILTER, ...filter },
        folders: [{ accountId: 'a', folder: 'Sent' }]
      })
    )
    .map(({ uid }) => uid)

// The lists are worked out while the table is built, so an error in listTest stops the whole file
// and not one case. The label view leaves out message 2, which has the label but is snoozed. Where
// the filter hides the tab "updates", the result is that of "important".
test.each<[string, readonly number[], readonly number[]]>([
  ['inbox', list({ kind: 'inbox' }), [6, 5, 4, 3]],
  ['account', list({ kind: 'account', accountId: 'a' }), [6, 5]],
  ['label', list({ kind: 'label', labelId: 'work' }), [6, 3]],
  ['mailbox', list({ kind: 'mailbox', role: 'sent' }), [1]],
  ['folder', list({ kind: 'folder', accountId: 'a', folder: 'Sent' }), [1]],
  ['calendar', list({ kind: 'todo' }), []],
  ['unread', list({ kind: 'inbox' }, 'unread'), [6, 5, 4]],
  ['a tab', list({ kind: 'inbox' }, 'updates'), [4, 3]],
  ['a tab that the filter hides', list({ kind: 'inbox' }, 'updates', '', { categories: ['important'] }), [6, 5]],
  ['a search, which looks past the tabs', list({ kind: 'inbox' }, 'updates', ' FRIDAY '), [5]],
  ['a search, which finds what is snoozed', list({ kind: 'inbox' }, 'all', 'Message 2'), [2]],
  ['a blank search', list({ kind: 'inbox' }, 'updates', '  '), [4, 3]],
  [
    'a folder, whatever accounts are filtered',
    list({ kind: 'folder', accountId: 'a', folder: 'Sent' }, 'all', '', { accountIds: ['b'] }),
    [1]
  ]
])('%s', (_name, uids, expected) => {
  expect(uids).toEqual(expected)
})

test('conversations count once, and what is snoozed not at all', () => {
  const counts = new MailCounter(now).add(groupRows(rows)).result()
  // The three unread messages of t1 make one conversation, though each of the two accounts below
  // counts it once.
  expect(counts.inboxUnread).toBe(1)
  expect([...counts.byAccount]).toEqual([
    ['a', 1],
    ['b', 1]
  ])
  // The thread t1 and message 3, which counts here although it has been read. The snoozed message
  // 2 would have made it three.
  expect(counts.byLabel.get('work')).toBe(2)
  expect(counts.byTab).toMatchObject({ important: 1, updates: 1, social: 0 })
})

test('the reminders tell of what the tab leaves out, the newest first', () => {
  const labels = [{ id: 'work', name: 'Work', description: '', color: 'blue' as const }]
  const keys = (tab: ListTab) => recentInboxActivity(rows, labels, tab, now).map(({ key }) => key)
  // The tab "all" is treated as "important", so that category is missing. The label's newest
  // message is an hour old, that of "updates" three hours.
  expect(keys('all')).toEqual(['label-work', 'category-updates'])
  // Message 6 is the newest of both, so the dates tie and the keys decide.
  expect(keys('updates')).toEqual(['category-important', 'label-work'])
  // Messages 4 and 3, of which only 4 is unread; the date is that of 4, the newer one.
  expect(recentInboxActivity(rows, labels, 'all', now)[1]).toMatchObject({ total: 2, unread: 1, date: now - 3 * HOUR })
})
