/*
 * Checks the dashboard's wording at its turning points: greetings on both sides of noon and of
 * six, sync ages where the unit changes, and which bars of the chart get a label.
 */
import { expect, test } from 'vitest'
import { formatRelativeSync, greetingForHour, shouldShowAxisLabel } from './words.ts'

test.for([
  [11, 'Mara', 'Good morning, Mara'],
  [12, ' ', 'Good afternoon'],
  [17, 'You', 'Good afternoon'],
  [18, ' Mara ', 'Good evening, Mara']
] as const)('at %i o’clock "%s" is greeted with "%s"', ([hour, name, greeting]) => {
  expect(greetingForHour(hour, name)).toBe(greeting)
})

test.for([
  [-500, 'Synced just now'],
  [59, 'Synced just now'],
  [60, 'Synced 1m ago'],
  [3599, 'Synced 59m ago'],
  [3600, 'Synced 1h ago'],
  [86_400, 'Synced 1d ago']
] as const)('%i seconds after a sync: "%s"', ([seconds, text]) => {
  expect(formatRelativeSync(1_000_000, 1_000_000 + seconds * 1000)).toBe(text)
})

// Among 14 bars, index 12 is a multiple of 3 but has only one bar after it, so it gives way to 13,
// the last.
test.for([
  [7, [0, 1, 2, 3, 4, 5, 6]],
  [14, [0, 3, 6, 9, 13]],
  [30, [0, 6, 12, 18, 24, 29]]
] as const)('the labelled bars among %i', ([total, labelled]) => {
  const bars = Array.from({ length: total }, (_, index) => index)
  expect(bars.filter((index) => shouldShowAxisLabel(index, total))).toEqual(labelled)
})
