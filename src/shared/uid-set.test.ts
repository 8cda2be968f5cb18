import { expect, test } from 'vitest'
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
