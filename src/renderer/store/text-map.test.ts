/*
 * Checks that two keys with one hash keep their own values through insertion, overwriting and
 * deletion.
 */
import { expect, test } from 'vitest'
import { TextMap } from './text-map.ts'

test('keys with the same hash stay apart', () => {
  const [one, other] = ['costarring', 'liquid']
  const map = new TextMap<number>()
  const contents = () => [map.get(one), map.get(other), map.size, [...map.values()]]
  map.set(one, 1)
  // The hash is found here, but under the other key, so nothing may go.
  expect(map.delete(other)).toBe(false)
  expect(contents()).toEqual([1, undefined, 1, [1]])
  map.set(other, 2)
  map.set(one, 3)
  expect(contents()).toEqual([3, 2, 2, [3, 2]])
  expect(map.delete(one)).toBe(true)
  expect(contents()).toEqual([undefined, 2, 1, [2]])
})
