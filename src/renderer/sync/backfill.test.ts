import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FolderReference } from '../mailbox/folders.ts'
import { type BackfillDeps, runBackfill } from './backfill.ts'
import { BACKFILL_CONFIG } from './backfill-plan.ts'

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const open = (accountId: string, folder = 'INBOX'): FolderReference => ({ accountId, folder })

/** A run over these folders, with what it loaded and when. */
function run(targets: readonly FolderReference[], changes: Partial<BackfillDeps> = {}) {
  const loads: string[] = []
  let input = () => {}
  const deps: BackfillDeps = {
    now: Date.now,
    isOnline: () => true,
    isSyncBusy: () => false,
    isLoading: () => false,
    listTargets: async () => targets,
    loadPage: async ({ accountId, folder }) => {
      loads.push(`${Date.now() / 1000} ${accountId} ${folder}`)
    },
    schedule(task, delayMs) {
      const timer = setTimeout(task, delayMs)
      return () => clearTimeout(timer)
    },
    onUserInput(listener) {
      input = listener
      return () => {}
    },
    ...changes
  }
  const stop = runBackfill(deps, BACKFILL_CONFIG)
  return { loads, stop, touch: () => input() }
}

test('inboxes take turns, and nothing else is fetched before they are done', async () => {
  const { loads, stop } = run([open('a'), open('b'), open('a', 'Sent')])
  await vi.advanceTimersByTimeAsync(12_500)
  expect(loads).toEqual(['5 a INBOX', '7.5 b INBOX', '10 a INBOX', '12.5 b INBOX'])
  stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(loads).toHaveLength(4)
})

test('a user at work is left alone', async () => {
  const { loads, touch } = run([open('a')])
  await vi.advanceTimersByTimeAsync(4000)
  touch()
  await vi.advanceTimersByTimeAsync(3999)
  expect(loads).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(loads).toEqual(['8 a INBOX'])
})

test('a folder that fails waits longer each time, the others go on', async () => {
  const tries: number[] = []
  run([open('a')], {
    async loadPage() {
      tries.push(Date.now() / 1000)
      throw new Error('down')
    }
  })
  await vi.advanceTimersByTimeAsync(800_000)
  expect(tries.slice(0, 7)).toEqual([5, 20, 50, 110, 230, 470, 770])
})

test('a removed account is dropped without a word', async () => {
  const loadPage = vi.fn(async () => {
    throw new Error('This account was removed.')
  })
  run([open('a')], { loadPage })
  await vi.advanceTimersByTimeAsync(300_000)
  expect(loadPage).toHaveBeenCalledTimes(1)
  expect(console.warn).not.toHaveBeenCalled()
})
