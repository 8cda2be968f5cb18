/*
 * Drives the updater driver with fake updaters that are bare event emitters, so a test decides
 * which events arrive and in what order. The first test lets a check answer null and expects an
 * error. The second sends download events from both the system's emitter and the fake updater, and
 * expects a report only for the right order.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import type { UpdateEvents } from './update-service.ts'
import { createUpdaterDriver } from './updater-driver.ts'

/**
 * The mock's factory runs while the imports load, so it can only share a variable that is hoisted
 * too.
 */
const { updater } = vi.hoisted(() => ({ updater: { current: null as unknown as EventEmitter } }))

// The real ones need the platform underneath; the whole program's tests run the Linux one.
vi.mock('electron-updater', async () => {
  const { EventEmitter: Emitter } = await import('node:events')
  class FakeUpdater extends Emitter {
    constructor() {
      super()
      updater.current = this
    }
    checkForUpdates = async () => null
  }
  return { AppImageUpdater: FakeUpdater, MacUpdater: FakeUpdater, NsisUpdater: FakeUpdater }
})

test('a check that tells nothing has failed', async () => {
  const driver = createUpdaterDriver('https://example.com', 'linux', new EventEmitter())
  await expect(driver.checkForUpdates()).rejects.toThrow('can’t update itself')
})

test('on a Mac an update is ready when the system says so, too', () => {
  const native = new EventEmitter()
  const downloaded = vi.fn()
  const events = new Proxy({ downloaded } as unknown as UpdateEvents, {
    get: (target, name) => Reflect.get(target, name) ?? (() => {})
  })
  createUpdaterDriver('https://example.com', 'darwin', native).listen(events)
  native.emit('update-downloaded')
  updater.current.emit('update-downloaded', { version: '2.0.0', files: [] })
  expect(downloaded).not.toHaveBeenCalled()
  // The first confirmation uses up the stored version, so the second one reports nothing.
  native.emit('update-downloaded')
  native.emit('update-downloaded')
  expect(downloaded.mock.calls).toEqual([[{ version: '2.0.0' }]])
})
