import { expect, test } from 'vitest'
import { capText, mailText } from './mail-text.ts'

test.each([
  [{ text: ' plain ', html: '<p>rich</p>' }, 'plain'],
  [{ text: ' \n', html: '<p>rich</p>' }, 'rich'],
  [{ text: '<html><body>misplaced</body></html>' }, 'misplaced'],
  [{}, '']
])('%j reads as "%s"', (body, text) => {
  expect(mailText(body)).toBe(text)
})

test('a cut says so, and halves no character and no secret', () => {
  expect(capText('Card 4111 1111 1111 1111', 20)).toBe('Card\n[truncated]')
  expect([capText('abcd', 4), capText('ab 😀', 4)]).toEqual(['abcd', 'ab\n[truncated]'])
})
