import { expect, test } from 'vitest'
import {
  type CheckedSelection,
  extendRange,
  keepListed,
  NO_SELECTION,
  nextSurvivor,
  selectRange,
  toggleId
} from './selection.ts'

const order = ['a', 'b', 'c', 'd', 'e']
const ids = ({ ids }: CheckedSelection) => [...ids].sort().join('')
const click = (selection: CheckedSelection, id: string, openId: string | null = null) =>
  selectRange(selection, order, id, openId)

test('a range starts at the open mail, else at the first click', () => {
  expect(ids(click(NO_SELECTION, 'b', 'd'))).toBe('bcd')
  expect(ids(click(click(NO_SELECTION, 'd'), 'b'))).toBe('bcd')
})

test('a second range replaces the first and leaves single rows checked', () => {
  const single = toggleId(toggleId(NO_SELECTION, 'a'), 'c')
  const first = click(single, 'e')
  expect(ids(first)).toBe('acde')
  expect(ids(click(first, 'b'))).toBe('abc')
})

test('a row that was just unchecked is where the next range starts', () => {
  const unchecked = toggleId(toggleId(toggleId(NO_SELECTION, 'a'), 'd'), 'd')
  expect(ids(click(unchecked, 'c'))).toBe('acd')
})

test.each([
  ['from the open mail', NO_SELECTION, 1, 'b', 'bc'],
  ['not past the end', toggleId(NO_SELECTION, 'e'), 1, null, 'e'],
  ['from the top', NO_SELECTION, 1, null, 'a'],
  ['from the bottom', NO_SELECTION, -1, null, 'e']
] as const)('Shift and an arrow go on %s', (_name, selection, direction, openId, expected) => {
  expect(ids(extendRange(selection, order, direction, openId))).toBe(expected)
})

test('rows that leave the list are no longer checked; nothing to drop keeps the value', () => {
  const selection = click(toggleId(NO_SELECTION, 'b'), 'd')
  expect(keepListed(selection, order)).toBe(selection)
  const pruned = keepListed(selection, ['c', 'd'])
  expect(pruned).toMatchObject({ anchorId: null, focusId: 'd' })
  expect(ids(pruned)).toBe('cd')
  expect(keepListed(selection, ['a'])).toBe(NO_SELECTION)
})

test.each([
  ['c', ['c'], 'd'],
  ['d', ['d', 'e'], 'c'],
  ['b', order, null],
  ['x', [], null]
])('after %s leaves with %j, %s opens', (current, leaving, next) => {
  expect(nextSurvivor(order, current, new Set(leaving))).toBe(next)
})
