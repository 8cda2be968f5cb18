import { expect, test } from 'vitest'
import { ago } from './formats.ts'

const now = new Date(2026, 2, 4, 15).getTime()
const MINUTE = 60_000

test.each([
  [-5 * MINUTE, 'Synced just now'],
  [MINUTE - 1, 'Synced just now'],
  [60 * MINUTE - 1000, 'Synced 59 min ago'],
  [60 * MINUTE, 'Synced 1 h ago'],
  [24 * 60 * MINUTE, 'Synced Mar 3']
])('what happened %d ms ago reads %j', (age, text) => {
  expect(ago('Synced', now - age, now)).toBe(text)
})
