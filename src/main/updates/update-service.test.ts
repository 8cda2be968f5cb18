/*
 * Drives the update service with a scripted updater, a fake clock and a settings file in a
 * temporary folder. The driver notes each call and then does what `answer` says, usually reporting
 * through the `events` that the service handed over when it was built. Tests compare the order of
 * calls and the list of statuses shown.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateStatus } from '../../bridge/system.ts'
import { JsonStore } from '../storage/json-store.ts'
import { type UpdateDriver, type UpdateEvents, UpdateService } from './update-service.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const NEXT = { version: '2.0.0', releaseDate: '2026-01-02' }
const OFFLINE = 'Could not reach the update server. Check your internet connection and try again.'

let folder: string
let events: UpdateEvents
/** What the updater does when it is asked; each test sets its own. */
let answer: { check: () => Promise<void>; download: () => Promise<void> }
let calls: string[]
beforeEach(() => {
  // A fixed start makes `lastCheckedAt` predictable: it is this very time until a test moves the
  // clock.
  vi.useFakeTimers({ now: 1_000 * HOUR })
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  folder = mkdtempSync(join(tmpdir(), 'pelliwick-updates-'))
  calls = []
  // Both look up `events` only when called, so they report to the service built last.
  answer = { check: async () => events.available(NEXT), download: async () => events.downloaded(NEXT) }
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

function createService(autoDownload = true) {
  // The choice is only a default here; no file is written until a test changes the setting.
  const settings = new JsonStore<{ autoDownload: boolean }>(join(folder, 'updates.json'), { autoDownload })
  const driver: UpdateDriver = {
    checkForUpdates() {
      calls.push('check')
      return answer.check()
    },
    downloadUpdate() {
      calls.push('download')
      return answer.download()
    },
    quitAndInstall: () => void calls.push('install'),
    listen(listener) {
      events = listener
    }
  }
  const shown: UpdateStatus[] = []
  const service = new UpdateService({
    currentVersion: '1.0.0',
    settings,
    unavailable: null,
    driver,
    prepareForInstall: async () => void calls.push('prepare'),
    restart: () => void calls.push('restart'),
    onStateChange: ({ status }) => shown.push(status)
  })
  return { service, shown, status: () => service.getState().status }
}

const fail = (message: string) => async () => {
  // As the updater does: it reports the failure and fails as well.
  const error = new Error(message)
  events.failed(error)
  throw error
}

test('a found update is downloaded at once, when the user lets it', async () => {
  const { service, shown } = createService()
  await service.check()
  // One check leads through all four phases, because finding an update starts its download and
  // this driver reports without delay.
  expect(shown.map(({ phase }) => phase)).toEqual(['checking', 'available', 'downloading', 'downloaded'])
  // A finished download is final: neither another check, nor another download, nor a late failure
  // changes it.
  await service.check()
  await service.download()
  events.failed(new Error('late'))
  expect(calls).toEqual(['check', 'download'])
  expect(service.getState().status).toEqual({ phase: 'downloaded', ...NEXT })
})

test('otherwise it waits until it is asked for, or may after all', async () => {
  // `download` comes first and writes no setting, so the second service, on the same file, starts
  // with automatic downloads off as well.
  for (const ask of ['download', 'setAutoDownload'] as const) {
    const { service, status } = createService(false)
    await service.check()
    expect(status()).toEqual({ phase: 'available', ...NEXT })
    await service[ask](true as never)
    expect(status().phase).toBe('downloaded')
  }
})

test('only a failure that the user waits for is shown, and only a failed download names a version', async () => {
  const { service, shown, status } = createService(false)
  await service.check()
  // The update found before stays known through the failed checks, which is why `download` further
  // down has something to fetch.
  answer.check = fail('getaddrinfo ENOTFOUND updates')
  await service.check()
  expect(status()).toEqual({ phase: 'error', message: OFFLINE })

  shown.length = 0
  service.start()
  await vi.advanceTimersByTimeAsync(10_000)
  // The background check fails silently and goes back to idle with the time of the last check that
  // got an answer.
  expect(shown).toEqual([{ phase: 'checking' }, { phase: 'idle', lastCheckedAt: 1_000 * HOUR }])

  answer.download = fail('read ETIMEDOUT')
  shown.length = 0
  await service.download()
  // The driver reports this failure twice, as an event and as a rejection, yet one error is shown.
  expect(shown.map(({ phase }) => phase)).toEqual(['downloading', 'error'])
  expect(status()).toEqual({ phase: 'error', message: OFFLINE, version: '2.0.0' })
  service.stop()
})

test('it looks ten seconds after the start, every four hours, and after a long sleep', async () => {
  const { service } = createService()
  answer.check = async () => events.notAvailable()
  // Nothing has been checked yet, which counts as long enough ago.
  service.checkOnResume()
  expect(calls).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(29 * MINUTE)
  service.checkOnResume()
  expect(calls).toHaveLength(1)
  // Now exactly 30 minutes have passed, and that is enough.
  await vi.advanceTimersByTimeAsync(MINUTE)
  service.checkOnResume()
  expect(calls).toHaveLength(2)

  service.start()
  // The second start must not set a second pair of timers, or the counts below would be higher.
  service.start()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(calls).toHaveLength(3)
  await vi.advanceTimersByTimeAsync(8 * HOUR)
  // Two more, from the regular timer at four and at eight hours.
  expect(calls).toHaveLength(5)
  service.stop()
  await vi.advanceTimersByTimeAsync(8 * HOUR)
  expect(calls).toHaveLength(5)
})

test('progress is told when it changes, or four times a second', async () => {
  const { service, shown } = createService()
  // Never settles, so the service stays in the downloading phase.
  answer.download = () => new Promise(() => {})
  await service.check()
  shown.length = 0
  const report = (percent: number) => events.progress({ percent, transferred: -1, total: 100 })
  report(1.4)
  report(1.2)
  vi.advanceTimersByTime(250)
  report(1)
  report(Number.NaN)
  report(100)
  report(100)
  // 1.4 shows as 1; 1.2 rounds to the same and comes too soon; after 250 ms 1 is shown again. NaN
  // becomes 0, a change, and 100 is shown each time.
  expect(shown.map((status) => status.phase === 'downloading' && status.percent)).toEqual([1, 1, 0, 100, 100])
  expect(shown[0]).toMatchObject({ transferred: 0, total: 100 })
})

test('an install cleans up first, runs once, and brings the program back when it fails', async () => {
  const { service } = createService()
  await expect(service.install()).rejects.toThrow('Download the update before restarting to install it.')
  await service.check()
  calls = []
  // The second call finds the install under way and returns without preparing again.
  await Promise.all([service.install(), service.install()])
  expect(calls).toEqual(['prepare'])
  // The installing itself waits for `setImmediate`, which runs only when the fake clock is moved.
  await vi.advanceTimersByTimeAsync(0)
  expect(calls).toEqual(['prepare', 'install'])
  events.failed(new Error('EACCES'))
  // The first failure ended the install, so this one must not restart the program again.
  events.failed(new Error('EACCES'))
  expect(calls).toEqual(['prepare', 'install', 'restart'])
})

test('a build that can’t update itself says why and does nothing', async () => {
  const settings = new JsonStore<{ autoDownload: boolean }>(join(folder, 'updates.json'), { autoDownload: true })
  const service = new UpdateService({
    currentVersion: '1.0.0',
    settings,
    unavailable: 'portable',
    driver: null,
    prepareForInstall: async () => {},
    restart: () => {},
    onStateChange: () => {}
  })
  expect((await service.check()).status).toEqual({ phase: 'unavailable', reason: 'portable' })
  // With no update known, `download` turns into a check, and that does nothing without a driver.
  expect((await service.download()).status).toEqual({ phase: 'unavailable', reason: 'portable' })
  await expect(service.install()).rejects.toThrow('Download the update')
  expect(service.setAutoDownload(false).autoDownload).toBe(false)
})
