import { expect, test } from 'vitest'
import {
  ago,
  compactZone,
  dayGroup,
  formatBytes,
  formatDue,
  formatEventRange,
  formatListTime,
  formatReaderTime
} from './formats.ts'
import { textToHtml } from './html-text.ts'

const now = new Date(2026, 0, 1, 15, 0).getTime()
const at = (...parts: [number, number, number, number?, number?]) => new Date(...parts).getTime()

test.each([
  [now - 299_999, 'Just now', 'Just now', 'Today'],
  [now - 300_000, '14:55', '2:55 PM', 'Today'],
  [now + 59_999, 'Just now', 'Just now', 'Today'],
  [now + 60_000, '15:01', '3:01 PM', 'Today'],
  [at(2025, 11, 31, 9, 5), 'Yesterday', 'Yesterday 9:05 AM', 'Yesterday'],
  [at(2025, 11, 30, 23, 59), '2025/12/30', 'Dec 30, 2025, 11:59 PM', 'This week'],
  [at(2025, 11, 25), '2025/12/25', 'Dec 25, 2025, 12:00 AM', 'This week'],
  [at(2025, 11, 24, 23, 59), '2025/12/24', 'Dec 24, 2025, 11:59 PM', 'Earlier']
])('%d reads %s, %s, %s', (time, list, reader, group) => {
  expect(formatListTime(time, now)).toBe(list)
  expect(formatReaderTime(time, now)).toBe(reader)
  expect(dayGroup(time, now)).toBe(group)
})

test('due times look ahead', () => {
  expect(formatDue(at(2026, 0, 1), now)).toBe('Today, 12:00 AM')
  expect(formatDue(at(2026, 0, 2, 12), now)).toBe('Tomorrow, 12:00 PM')
  expect(formatDue(at(2025, 11, 31, 12), now)).toBe('Dec 31, 2025, 12:00 PM')
})

test('an event names its half of the day once where it can', () => {
  const day = [2026, 2, 3] as const
  expect(formatEventRange(at(...day, 15), at(...day, 16, 30), false)).toMatch(/^Tue, Mar 3 · 3:00–4:30 PM /)
  expect(formatEventRange(at(...day, 23), at(2026, 2, 4, 1), false)).toMatch(/^Tue, Mar 3 · 11:00 PM–1:00 AM /)
  expect(formatEventRange(at(...day), at(2026, 2, 4), true)).toBe('Tue, Mar 3 · All day')
  expect(['PST', 'CDT', 'GMT+1', 'CEST'].map(compactZone)).toEqual(['PT', 'CT', 'GMT+1', 'CEST'])
})

test.each([
  [-1, '0 B'],
  [1023, '1023 B'],
  [1536, '2 KB'],
  [1_048_575, '1024 KB'],
  [1_048_576, '1.0 MB'],
  [10_485_759, '10.0 MB'],
  [26_214_400, '25 MB']
])('%d bytes are %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text)
})

test('plain text becomes paragraphs', () => {
  expect(textToHtml('a & b\r\n\r\nc\nd\n\n \n')).toBe('<p>a &amp; b</p><p>c<br>d</p>')
  expect(textToHtml(' \n\n ')).toBe('')
})

test.each([
  [-300_000, 'Synced just now'],
  [59_999, 'Synced just now'],
  [3_599_000, 'Synced 59 min ago'],
  [3_600_000, 'Synced 1 h ago'],
  [86_400_000, 'Synced Dec 31']
])('what happened %d ms ago reads %j', (age, text) => {
  expect(ago('Synced', now - age, now)).toBe(text)
})
