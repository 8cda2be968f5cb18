/*
 * Runs `contextAround` with a limit of 12 characters, so that short strings reach its cuts at
 * either end.
 */
import { expect, test } from 'vitest'
import { contextAround } from './context-around.ts'

test.each([
  ['a short block whole', ' a \n cat ', 'cat', 'a cat'],
  ['nothing where the block is the selection', 'a  cat', ' a cat', undefined],
  ['nothing around a long selection', 'a whole cat', 'a whole', undefined],
  ['the middle of a long block', '0123456789cat0123456789', 'cat', '…6789cat01234…'],
  ['its beginning', '0cat01234567890', 'cat', '0cat01234567…'],
  ['its end', '01234567890cat0', 'cat', '…34567890cat0'],
  ['its beginning where the words are not found', '01234567890123', 'cat', '012345678901…']
])('gives %s', (_, block, selected, context) => {
  // With `cat` in the middle, (12 - 3) / 2 rounds down to 4 characters before it and leaves 5
  // after it.
  expect(contextAround(block, selected, 12)).toBe(context)
})
