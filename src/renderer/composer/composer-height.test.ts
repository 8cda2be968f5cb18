import { expect, test } from 'vitest'
import { clampComposerHeight, composerHeightForKey, composerMinHeight } from './composer-height.ts'

test('each optional row raises the least height', () => {
  expect(composerMinHeight({ cc: false, bcc: false, attachments: false })).toBe(350)
  expect(composerMinHeight({ cc: true, bcc: true, attachments: true })).toBe(564)
})

test.each([
  ['a height within its bounds', 420.4, 800, 420],
  ['too low', 100, 800, 350],
  ['too high', 900, 800, 664],
  ['a room too low for both bounds', 500, 400, 264],
  ['no room at all', 500, 100, 0]
])('%s', (_, height, room, expected) => {
  expect(clampComposerHeight(height, room)).toBe(expected)
})

test.each([
  ['ArrowUp', 424],
  ['ArrowDown', 376],
  ['Home', 350],
  ['End', 664],
  ['Tab', null]
])('%s on the handle gives %s', (key, expected) => {
  expect(composerHeightForKey(key, 400, 800)).toBe(expected)
})
