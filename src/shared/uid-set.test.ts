import { expect, test } from 'vitest'
import { findVanished } from './sync-folder.ts'
import { formatUids, holdsUid, newestUids, oldestUids, parseUidSet } from './uid-set.ts'

test('sets are read however a server orders them, and never spelled out', () => {
  expect(parseUidSet('9,5:3,4:6,x,0,1:2:3')).toEqual([
    [3, 6],
    [9, 9]
  ])
  const all = parseUidSet('1:4294967295')
  expect(newestUids(all, 3, 1000)).toEqual([998, 999, 1000])
  expect(oldestUids(all, 2, 1000)).toEqual([1001, 1002])
  expect(holdsUid(all, 5)).toBe(true)
})

test('the newest and the oldest numbers reach over gaps', () => {
  const set = parseUidSet('1:3,7,10:12')
  expect(newestUids(set, 4, 11)).toEqual([3, 7, 10, 11])
  expect(oldestUids(set, 3, 2)).toEqual([3, 7, 10])
  expect(newestUids(set, 10)).toEqual([1, 2, 3, 7, 10, 11, 12])
  expect(formatUids([12, 3, 10, 11, 1])).toBe('1,3,10:12')
})

const range = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, index) => first + index)

test.each([
  ['nothing is known below a dense window', range(101, 300), 300, []],
  ['the server lost its newest mail', range(801, 1000), 5000, range(4001, 5000)],
  ['the folder was emptied', [], 3, [1, 2, 3]],
  ['gaps inside the window', [5, 7, 9], 10, [6, 8, 10]]
])('%s', (_case, windowUids, sinceUid, vanished) => {
  expect(findVanished(windowUids, sinceUid)).toEqual(vanished)
})
