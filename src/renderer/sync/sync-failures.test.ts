/*
 * Feeds timed outcomes for one inbox to a fresh failure memory and collects the minutes at which
 * it wants the user told, then checks how a notice groups its failures.
 */
import { expect, test } from 'vitest'
import { FailureMemory, failureNotice } from './sync-failures.ts'

const inbox = { accountId: 'work', folder: 'INBOX' }

// Each look is its minute and what comes of it; "!" marks one that the user waits for.
test.each([
  ['one failure after waking says nothing', '0 down, 2 ok, 4 down, 6 ok', []],
  ['an account that stays down says so once an hour', '0 down, 2 down, 4 down, 60 down, 62 down, 64 down', [2, 62]],
  ['another reason is news', '0 down, 2 down, 4 refused, 6 refused', [2, 4]],
  ['the time in a server’s words is none', '0 bug[9:00], 2 bug[9:02], 4 bug[9:04], 12 bug[9:12]', [2]],
  ['a new outage is news', '0 down, 2 down, 4 ok, 6 down, 8 down', [2, 8]],
  ['who asks is told at once, every time', '0 down!, 2 down, 3 down!, 4 ok!, 6 down', [0, 3]]
])('%s', (_name, looks, toldAt) => {
  const memory = new FailureMemory()
  const told: number[] = []
  for (const look of looks.split(', ')) {
    const [minute = '', outcome = ''] = look.replace('!', '').split(' ')
    // Has to precede the outcome, since success and failure both use up the wait.
    if (look.endsWith('!')) memory.await(inbox)
    if (outcome === 'ok') memory.succeeded(inbox)
    else if (memory.failed(inbox, outcome, Number(minute) * 60_000)) told.push(Number(minute))
  }
  // In the hourly case, minute 60 is only 58 minutes after the telling at 2, so the next one comes
  // at 62.
  expect(told).toEqual(toldAt)
})

test('accounts that fail alike share a sentence', () => {
  const failures = [
    { email: 'a@x.test', sentence: 'Down.' },
    { email: 'b@x.test', sentence: 'Refused.' },
    { email: 'c@x.test', sentence: 'Down.' }
  ]
  // Groups stand in the order in which their sentences first came, so c moves ahead of b.
  expect(failureNotice(failures)).toBe('a@x.test, c@x.test: Down.\nb@x.test: Refused.')
})
