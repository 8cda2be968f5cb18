import { expect, test } from 'vitest'
import { makeMessage } from '../testing/make-message.ts'
import { toggleAccount, toggleCategory } from './filter-choices.ts'
import { haveSameKeys, listLines } from './list-lines.ts'
import { moveDestinations, sharedAccount } from './move-destinations.ts'

test('pinned mail stands first, then each day that has any', () => {
  const now = new Date(2026, 0, 10, 12).getTime()
  const days = [0, 1, 3, 30].map((days, index) => makeMessage({ uid: index + 1, date: now - days * 86_400_000 }))
  const pinned = makeMessage({ uid: 9, date: 0, pinnedAt: 1 })
  const lines = listLines([pinned, ...days], [], now)
  const shown = Array.from({ length: lines.count }, (_, index) => lines.at(index))
  expect(shown.map((line) => (line?.kind === 'header' ? line.group : line?.key.at(-1)))).toEqual([
    'Pinned',
    '9',
    'Today',
    '1',
    'Yesterday',
    '2',
    'This week',
    '3',
    'Earlier',
    '4'
  ])
  expect(shown.map((line) => lines.indexOf(line?.key ?? ''))).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9])
  expect(shown.map((_, index) => lines.itemKey(index))).toEqual(shown.map((line) => line?.key))
  expect(haveSameKeys(lines, listLines([pinned, ...days.map((day) => ({ ...day, subject: 'New' }))], [], now))).toBe(
    true
  )
  expect(haveSameKeys(lines, listLines([pinned, ...days.toReversed()], [], now))).toBe(false)
  expect(listLines(days.slice(1, 2), [], now).at(0)).toMatchObject({ group: 'Yesterday' })
})

test('a category takes its usual place, and the last one stays', () => {
  expect(toggleCategory(['important', 'forums'], 'verification')).toEqual(['important', 'verification', 'forums'])
  expect(toggleCategory(['forums'], 'forums')).toEqual(['forums'])
  expect(toggleAccount(['b', 'a'], 'b')).toEqual(['a'])
  expect(toggleAccount(['b'], 'a')).toEqual(['b', 'a'])
})

test('mail can go to every folder that takes it, but not where all of it lies', () => {
  const folder = (path: string, specialUse?: 'inbox' | 'drafts' | 'sent') => ({
    path,
    name: path,
    delimiter: '/',
    depth: 0,
    ...(specialUse && { specialUse })
  })
  const folders = [folder('INBOX', 'inbox'), folder('Drafts', 'drafts'), folder('Work')]
  const inbox = { accountId: 'a', folder: 'INBOX' }
  const paths = (rows: readonly (typeof inbox)[]) => moveDestinations(folders, rows).map(({ path }) => path)
  expect(paths([inbox, inbox])).toEqual(['Work'])
  expect(paths([inbox, { accountId: 'a', folder: 'Work' }])).toEqual(['INBOX', 'Work'])
  expect(moveDestinations([folder('SENT', 'sent')], [{ ...inbox, gmailMessageId: 'g' }])).toEqual([])
  expect(sharedAccount([inbox, { accountId: 'b', folder: 'INBOX' }])).toBeUndefined()
})
