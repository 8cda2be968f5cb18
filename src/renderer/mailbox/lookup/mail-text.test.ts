import { expect, test } from 'vitest'
import { capText } from './mail-text.ts'

test('a cut says so, and halves no character and no secret', () => {
  expect(capText('Card 4111 1111 1111 1111', 20)).toBe('Card\n[truncated]')
  expect([capText('abcd', 4), capText('ab 😀', 4)]).toEqual(['abcd', 'ab\n[truncated]'])
})
