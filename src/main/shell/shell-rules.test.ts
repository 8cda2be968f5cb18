/*
 * Checks the rules by which the program recovers and ends: fallbacks after GPU crashes, reloads of
 * a dead page, the refresh after a wake-up, and what may hold up a quit. Event emitters stand in
 * for Electron's objects, so a test raises an event itself and looks at whether its default was
 * prevented. Time is faked throughout, and waits of minutes pass at once.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SendsUnderWay } from '../mail/sending/sends-under-way.ts'
import { gpuFallback, recordGpuCrash } from './gpu-crashes.ts'
import { createWindowLifecycle, type ManagedWindow } from './lifecycle.ts'
import { createReloadGuard, watchRenderer } from './reload-guard.ts'
import { watchResume } from './resume-watcher.ts'

// Has to come before a test creates its objects, so that the timers they start are the faked ones.
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const HOUR = 3_600_000
/**
 * Large enough that 25 hours earlier is still a valid time, while `lastAt: 0` lies 1000 hours
 * back.
 */
const NOW = 1_000 * HOUR

// Two recent crashes cost GPU compositing, five cost all hardware acceleration. A record 25 hours
// old counts for nothing however high its count, and so does one whose count is a string.
test.each([
  ['none', undefined],
  ['none', { count: 1, lastAt: NOW - HOUR }],
  ['disable-gpu-compositing', { count: 2, lastAt: NOW - HOUR }],
  ['disable-hardware-acceleration', { count: 5, lastAt: NOW - HOUR }],
  ['none', { count: 7, lastAt: NOW - 25 * HOUR }],
  ['none', { count: '7', lastAt: NOW }],
  ['none', { count: 7, lastAt: 0 }]
])('%s after %o', (fallback, record) => {
  expect(gpuFallback(record, NOW)).toBe(fallback)
})

test('a crash a day later starts counting anew', () => {
  expect(recordGpuCrash({ count: 1, lastAt: NOW - HOUR }, NOW)).toEqual({ count: 2, lastAt: NOW })
  expect(recordGpuCrash({ count: 7, lastAt: NOW - 25 * HOUR }, NOW)).toEqual({ count: 1, lastAt: NOW })
})

test('a dying page is reloaded three times in ten minutes', () => {
  let time = 0
  const guard = createReloadGuard(() => time)
  expect([guard.allow(), guard.allow(), guard.allow(), guard.allow()]).toEqual([true, true, true, false])
  // All three reloads happened at 0, and 600 000 - 0 is no longer below the limit, so they drop
  // out together. The refused fourth was never recorded and doesn't prolong the wait.
  time = 600_000
  expect(guard.allow()).toBe(true)
})

test('a page that hangs is ended and comes back, however often', () => {
  const webContents = Object.assign(new EventEmitter(), {
    reload: vi.fn(),
    // Emits before it returns, so the death is handled inside the `unresponsive` listener:
    // `watchRenderer` has to set its mark before it makes this call.
    forcefullyCrashRenderer: () => webContents.emit('render-process-gone', {}, { reason: 'killed', exitCode: 9 })
  })
  watchRenderer({ isDestroyed: () => false, webContents: webContents as never }, createReloadGuard(), () => {})
  // Five hangs exceed the three reloads that the guard grants, so all five come back only if they
  // go uncounted.
  for (let hang = 0; hang < 5; hang++) webContents.emit('unresponsive')
  expect(webContents.reload).toHaveBeenCalledTimes(5)
})

test('several wake-ups cause one refresh, after the last of them', () => {
  const power = new EventEmitter()
  const actions: string[] = []
  watchResume(power as never, { dropConnections: () => actions.push('drop'), refresh: () => actions.push('refresh') })
  power.emit('resume')
  vi.advanceTimersByTime(2000)
  // Starts the wait of 3000 ms again at 2000, so the refresh is due at 5000: 2999 ms later is
  // still too early, one more is enough.
  power.emit('unlock-screen')
  vi.advanceTimersByTime(2999)
  expect(actions).toEqual([])
  vi.advanceTimersByTime(1)
  expect(actions).toEqual(['drop', 'refresh'])
})

/**
 * The `quit` of this app is only recorded and raises no `before-quit`; a test plays the quit that
 * would follow by calling the returned `quit` again.
 */
function lifecycleOn(platform: NodeJS.Platform, cleanup: () => Promise<void>) {
  const log = vi.fn()
  const app = Object.assign(new EventEmitter(), { quit: vi.fn() })
  const sends = new SendsUnderWay()
  const lifecycle = createWindowLifecycle({ platform, app: app as never, sends, cleanup, log })
  /** Whether the quit went through. */
  const quit = (): boolean => {
    const event = { preventDefault: vi.fn() }
    app.emit('before-quit', event)
    return event.preventDefault.mock.calls.length === 0
  }
  return { lifecycle, sends, app, log, quit }
}

test('on a Mac a quit waits for the cleanup, once, and not for ever', async () => {
  // Never settles, so only the time limit can end the wait.
  const cleanup = vi.fn(() => new Promise<void>(() => {}))
  const { app, log, quit } = lifecycleOn('darwin', cleanup)
  expect(quit()).toBe(false)
  expect(quit()).toBe(false)
  await vi.advanceTimersByTimeAsync(5000)
  expect(cleanup).toHaveBeenCalledTimes(1)
  expect(log).toHaveBeenCalledWith('[app] shutdown cleanup took longer than 5000 ms; quitting anyway.')
  expect(app.quit).toHaveBeenCalledTimes(1)
  // The quit that the lifecycle asked for itself must pass, or the program would hold itself up
  // for ever.
  expect(quit()).toBe(true)
})

test('nothing holds up a Mac that shuts down', async () => {
  const cleanup = vi.fn(async () => {})
  const { lifecycle, quit } = lifecycleOn('darwin', cleanup)
  lifecycle.systemShutdown()
  expect(quit()).toBe(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(cleanup).toHaveBeenCalledTimes(1)
})

test('elsewhere a quit starts the cleanup and goes on, whatever comes of it', async () => {
  const { log, quit } = lifecycleOn('linux', () => {
    // Thrown before there is a promise, so handling a rejection alone would not catch it.
    throw new Error('broken')
  })
  expect(quit()).toBe(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(log).toHaveBeenCalledWith('[app] shutdown cleanup failed; quitting anyway.', expect.any(Error))
})

test('on a Mac a closed window hides, and leaves full screen first', () => {
  const { lifecycle, quit } = lifecycleOn('darwin', async () => {})
  const window = Object.assign(new EventEmitter(), {
    hide: vi.fn(),
    isFullScreen: vi.fn(() => true),
    setFullScreen: vi.fn()
  })
  lifecycle.manage(window as unknown as ManagedWindow)
  const close = () => {
    const event = { preventDefault: vi.fn() }
    window.emit('close', event)
    return event.preventDefault.mock.calls.length === 0
  }
  expect(close()).toBe(false)
  expect(window.hide).not.toHaveBeenCalled()
  // Hiding had to wait for this event; the close itself was refused at once.
  window.emit('leave-full-screen')
  expect(window.hide).toHaveBeenCalledTimes(1)
  // From here on a close must go through instead of hiding the window.
  quit()
  expect(close()).toBe(true)
})

/** A program whose window is open and whose user has just pressed Send. */
function sendingOn(platform: NodeJS.Platform) {
  const program = lifecycleOn(platform, async () => {})
  const window = Object.assign(new EventEmitter(), { hide: vi.fn(), show: vi.fn(), isFullScreen: () => false })
  program.lifecycle.manage(window as unknown as ManagedWindow)
  // A draft that has begun holds back a quit until `done` or `trouble` is noted for it.
  program.sends.noteDraft('draft', 'begun')
  return { ...program, window }
}

test.each(['darwin', 'win32'] as const)(
  'on %s a quit waits while the message moves, and no longer',
  async (platform) => {
    const { sends, app, window, quit } = sendingOn(platform)
    let onProgress = () => {}
    // Keeps the function that reports progress for the loop below; the promise never settles, so
    // the message stays under way.
    void sends.during((moved) => new Promise(() => (onProgress = moved)))
    expect(quit()).toBe(false)
    expect(window.hide).toHaveBeenCalled()
    // Twenty steps of 9000 ms make three minutes without a quit, because each report comes before
    // 10 seconds of silence are over. The 10 000 ms after the last report then end the wait.
    for (let piece = 0; piece < 20; piece++) {
      await vi.advanceTimersByTimeAsync(9000)
      onProgress()
    }
    expect(app.quit).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(10_000)
    expect(app.quit).toHaveBeenCalledOnce()
  }
)

test('a closed window on a Mac comes back however late the message fails', async () => {
  const { sends, app, window } = sendingOn('darwin')
  window.emit('close', { preventDefault() {} })
  // Far beyond the 10 seconds of silence that end a waiting quit: a closed window alone sets no
  // such limit.
  await vi.advanceTimersByTimeAsync(60_000)
  sends.noteDraft('draft', 'trouble')
  await vi.advanceTimersByTimeAsync(0)
  expect(window.show).toHaveBeenCalledOnce()
  expect(app.quit).not.toHaveBeenCalled()
})

test('who opens the program again while it waits to quit keeps it', async () => {
  const { lifecycle, sends, app, quit } = sendingOn('linux')
  quit()
  // Withdraws the quit, so neither the finished message nor the passing of time may bring it back.
  lifecycle.stay()
  sends.noteDraft('draft', 'done')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(app.quit).not.toHaveBeenCalled()
})

test('an update waits for the message and yields to its failure; a shutdown waits for nothing', async () => {
  const { lifecycle, sends, quit } = sendingOn('linux')
  // Not awaited yet, since it settles only after the failure noted on the next line.
  const install = lifecycle.prepareForInstall()
  sends.noteDraft('draft', 'trouble')
  await expect(install).rejects.toThrow('did not restart')
  // Puts a message under way again, so the quit below passes because of the shutdown and not for
  // want of anything to wait for.
  sends.noteDraft('draft', 'begun')
  lifecycle.systemShutdown()
  expect(quit()).toBe(true)
})
