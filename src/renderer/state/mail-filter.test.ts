import { expect, test } from 'vitest'
import {
  activeTab,
  DEFAULT_FILTER,
  type FilteredRow,
  filterTest,
  type MailFilter,
  withKnownAccounts
} from './mail-filter.ts'

const now = new Date(2026, 2, 31, 12).getTime()
const row: FilteredRow = {
  accountId: 'work',
  flags: { seen: true, flagged: false, answered: false },
  category: 'updates',
  attachments: [{ id: '1', filename: 'logo.png', contentType: 'image/png', size: 1, inline: true, cid: 'logo' }],
  date: new Date(2026, 1, 28, 12).getTime(),
  to: [{ email: 'Team@mail.test' }],
  cc: [{ email: 'ME@mail.test' }]
}
const own = new Set(['me@mail.test'])

test.each<[boolean, Partial<MailFilter>]>([
  [true, {}],
  [false, { read: 'unread' }],
  [false, { toMe: true }],
  [true, { ccMe: true }],
  [true, { toMe: true, ccMe: true }],
  [false, { withAttachments: true }],
  [true, { date: 'month' }],
  [false, { date: 'week' }],
  [false, { categories: ['important'] }],
  [false, { accountIds: ['home'] }],
  [true, { accountIds: ['home', 'work'] }]
])('%s with %o', (passes, change) => {
  expect(filterTest({ ...DEFAULT_FILTER, ...change }, own, now)(row)).toBe(passes)
})

test('a view of one account without tabs leaves accounts and categories aside', () => {
  const filter: MailFilter = { ...DEFAULT_FILTER, categories: ['important'], accountIds: ['home'] }
  expect(filterTest(filter, own, now, { anyAccount: true, anyCategory: true })(row)).toBe(true)
})

test('a hidden tab gives way, and removed accounts leave the filter', () => {
  const filter: MailFilter = { ...DEFAULT_FILTER, categories: ['important'], accountIds: ['home', 'work'] }
  expect(activeTab('social', filter)).toBe('all')
  expect(activeTab('important', filter)).toBe('important')
  expect(withKnownAccounts(filter, ['work']).accountIds).toEqual(['work'])
  expect(withKnownAccounts(filter, ['work', 'home'])).toBe(filter)
})
