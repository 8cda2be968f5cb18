/*
 * Checks which UIDs count as vanished for a given flag window and cursor.
 */
import { expect, test } from 'vitest'
import { findVanished } from './sync-folder.ts'

const range = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, index) => first + index)

// In the second case the span of 1000 starts the search at 4001, above the whole window.
test.each([
  ['nothing is known below a dense window', range(101, 300), 300, []],
  ['the server lost its newest mail', range(801, 1000), 5000, range(4001, 5000)],
  ['the folder was emptied', [], 3, [1, 2, 3]],
  ['gaps inside the window', [5, 7, 9], 10, [6, 8, 10]]
])('%s', (_case, windowUids, sinceUid, vanished) => {
  expect(findVanished(windowUids, sinceUid)).toEqual(vanished)
})
