/*
 * Checks the retry schedule for messages that a server failed to deliver, with plain numbers as
 * the clock and no database. Entries made by nextMissing are fed to dueMissing, and earlyRetry
 * gets entries written by hand.
 */
import { expect, test } from 'vitest'
import type { MissedReason } from '../../bridge/mail.ts'
import { dueMissing, earlyRetry, nextMissing } from './missing-mail.ts'
import type { MissingMail } from './sync-state.ts'

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const missed = (reason: MissedReason) => ({ messages: [], missed: [{ id: '7', reason }] })

test('a message that never comes is asked for ever more rarely, for a week', () => {
  let missing = nextMissing([], missed('withheld'), 0, () => true)
  const asked: number[] = []
  // Each failure sets askAt to now plus the time waited, and an entry is due only after askAt.
  // Asked at 2, it waits for 4 to pass and is next asked at 6, then at 14. The thirteenth time, at
  // 16382 minutes, is past the week, so askAt is dropped.
  for (let now = 2 * MINUTE; now < 30 * DAY; now += 2 * MINUTE) {
    if (dueMissing(missing, now).length === 0) continue
    asked.push(now / MINUTE)
    missing = nextMissing(missing, missed('withheld'), now, () => false)
  }
  expect(asked.slice(0, 5)).toEqual([2, 6, 14, 30, 62])
  expect(asked).toHaveLength(13)
  expect(missing).toEqual([{ id: '7', since: 0, isNews: true }])
})

test('what is of no use is never asked for, and what has gone is forgotten', () => {
  // Without askAt an entry isn't due even when the user waits, yet it stays listed until it is
  // reported gone.
  const missing = nextMissing([], missed('unusable'), 0, () => true)
  expect([missing.length, dueMissing(missing, 30 * DAY, true)]).toEqual([1, []])
  expect(nextMissing(missing, missed('gone'), DAY, () => true)).toEqual([])
})

test.each<[string, Partial<MissingMail>, number | undefined]>([
  ['just missed', { since: 1000, askAt: 1000 }, 1000],
  ['missed again after half a minute', { since: -30_000, askAt: 31_000 }, 31_000],
  ['missing for long', { since: -DAY, askAt: DAY }, undefined],
  ['given up', { since: 1000 }, undefined],
  ['not asked for this time', { since: -1000, askAt: -1000 }, undefined]
])('looks again soon: %s', (_case, entry, retryAt) => {
  expect(earlyRetry([{ id: '7', since: 0, isNews: true, ...entry }], 0)).toBe(retryAt)
})
