/*
 * Runs the schedule on fake timers under a visibility the test controls. The expected numbers are
 * running totals of refreshes, so each step depends on those before it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startSyncSchedule } from './sync-schedule.ts'

let visibility: DocumentVisibilityState
beforeEach(() => {
  visibility = 'visible'
  vi.useFakeTimers()
  vi.spyOn(document, 'visibilityState', 'get').mockImplementation(() => visibility)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const SECOND = 1000
function show(state: DocumentVisibilityState): void {
  visibility = state
  document.dispatchEvent(new Event('visibilitychange'))
}

test('mail is refreshed every two minutes, every five while nobody looks, and when somebody does again', () => {
  const refresh = vi.fn(async () => {})
  const stop = startSyncSchedule(refresh)
  const after = (seconds: number) => {
    vi.advanceTimersByTime(seconds * SECOND)
    return refresh.mock.calls.length
  }
  expect([after(119), after(1), after(120)]).toEqual([0, 1, 2])

  show('hidden')
  expect(after(180)).toBe(2)
  // Now 180 seconds have passed since the last refresh, more than the visible 120, so the timer is
  // armed with no delay.
  show('visible')
  expect(after(0)).toBe(3)

  show('hidden')
  expect([after(299), after(1)]).toEqual([3, 4])

  window.dispatchEvent(new Event('focus'))
  expect(after(15)).toBe(4)
  window.dispatchEvent(new Event('focus'))
  // Coming online ignores the 15-second gap that holds for focus, so both events count: 4 becomes
  // 6.
  window.dispatchEvent(new Event('online'))
  expect(after(0)).toBe(6)

  stop()
  window.dispatchEvent(new Event('online'))
  expect(after(600)).toBe(6)
})
