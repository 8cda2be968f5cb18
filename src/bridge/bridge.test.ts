/*
 * Tests the bridge between the page and the main process without Electron, by giving createBridge
 * a transport made here. They check that the channel list and the bridge's methods match, that
 * arguments go through unchanged, that error messages are cleaned, and that pushes reach the right
 * listeners. Most use a fake that records requests and delivers pushes at once; the one that walks
 * through every method has a transport of its own.
 */
import { expect, test } from 'vitest'
import { createBridge, type Transport } from './bridge.ts'
import { IPC, type PushChannel } from './channels.ts'
import { cleanError } from './clean-error.ts'

/**
 * invoke only records its arguments and resolves to undefined. push calls the listeners
 * synchronously, so a test can look at the outcome on the next line.
 */
function fakeTransport() {
  const listeners = new Map<PushChannel, Set<(payload: never) => void>>()
  const sent: unknown[][] = []
  const transport: Transport = {
    async invoke(...request) {
      sent.push(request)
    },
    on(channel, listener) {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(listener))
      // Deleting twice does no harm, so an end may be called again.
      return () => void all.delete(listener)
    }
  }
  // The payload is unknown and cast, so that a test can also push what the channel's type forbids.
  const push = (channel: PushChannel, payload: unknown) => {
    for (const listener of listeners.get(channel) ?? []) listener(payload as never)
  }
  return { bridge: createBridge(transport, 'linux'), push, sent }
}

// A channel without its colons and hyphens must equal its key in lower case: 'mail:sync' needs a
// key that reads "mailsync". The set's size shows a channel that stands under two keys.
test('each channel stands once, under the name that its key tells', () => {
  expect(new Set(Object.values(IPC)).size).toBe(Object.keys(IPC).length)
  for (const [key, channel] of Object.entries(IPC)) {
    expect(key.toLowerCase()).toBe(channel.replace(/[:-]/g, ''))
  }
})

test('each channel has its method', () => {
  const reached = new Set<string>()
  const transport: Transport = {
    invoke: async (channel) => void reached.add(channel),
    // Marks the channel only when the returned end is called, so a subscription whose end never
    // gets to the transport leaves a gap in the list.
    on: (channel) => () => void reached.add(channel)
  }
  // Goes down into groups of methods and calls each with an empty function, which serves as a
  // listener or as any other first argument. Values that are neither object nor function are
  // passed over.
  const callAll = (methods: object) => {
    for (const method of Object.values(methods)) {
      if (typeof method === 'object') callAll(method)
      // A subscription answers its end.
      else if (typeof method === 'function') Promise.resolve(method(() => {})).then((end) => end?.())
    }
  }
  callAll(createBridge(transport, 'linux'))
  // The ends are called in promise callbacks, after callAll has returned, so the list has to be
  // polled.
  return expect.poll(() => [...reached].sort()).toEqual(Object.values(IPC).toSorted())
})

// A code passed on as undefined would make the first request three items long and fail the
// comparison.
test('arguments that are left out stay out', async () => {
  const { bridge, sent } = fakeTransport()
  await bridge.ai.subscribe('pro')
  await bridge.ai.subscribe('pro', 'SPRING')
  expect(sent).toEqual([
    ['ai:subscribe', 'pro'],
    ['ai:subscribe', 'pro', 'SPRING']
  ])
})

/**
 * Electron puts this before the message of an error that a handler throws. The rows show that an
 * error's name goes with it, that an empty message gets a general one, that 33 letters before
 * "Error" are not taken for a name, and that a message without the prefix stays whole.
 */
const remote = "Error invoking remote method 'mail:sync': "
test.each([
  [`${remote}Error: Blocked.`, 'Blocked.'],
  [`${remote}UserFacingError: Enter the password.`, 'Enter the password.'],
  [`${remote}${'X'.repeat(33)}Error: Odd`, `${'X'.repeat(33)}Error: Odd`],
  [`${remote}Error: `, 'Something went wrong.'],
  [`${remote}Error`, 'Something went wrong.'],
  ['Network Error: down', 'Network Error: down']
])('%j reaches the page as %j', (message, cleaned) => {
  expect(cleanError(new Error(message)).message).toBe(cleaned)
})

test('commands that come early wait for the first listener, the newest 20 of them', () => {
  const { bridge, push } = fakeTransport()
  for (let index = 0; index < 25; index++) push('system:command', { type: 'open-mail', mailId: String(index) })
  // A plain text is a command for the other listener, desktop.onCommand, and takes no place among
  // the 20. Of the 25 mails, 5 to 24 are therefore left.
  push('system:command', 'refresh')

  const first: unknown[] = []
  const second: unknown[] = []
  const stop = bridge.system.onCommand((command) => first.push(command))
  bridge.system.onCommand((command) => second.push(command))
  expect(first).toHaveLength(20)
  expect(first[0]).toEqual({ type: 'open-mail', mailId: '5' })
  // The first listener has emptied the queue, so the second gets only what comes later.
  expect(second).toEqual([])

  stop()
  // The second call is deliberate: it must not take away the listener that remains.
  stop()
  push('system:command', { type: 'new-message' })
  expect(first).toHaveLength(20)
  expect(second).toEqual([{ type: 'new-message' }])
})

// Both kinds of command share a channel: texts go to the desktop listener, objects do not. 'yes'
// is dropped because full screen is told by a boolean.
test('each listener gets only the kind of payload it is for', () => {
  const { bridge, push } = fakeTransport()
  const heard: unknown[] = []
  bridge.system.desktop.onCommand((command) => heard.push(command))
  bridge.system.desktop.onFullScreenChange((fullScreen) => heard.push(fullScreen))
  push('system:command', { type: 'new-message' })
  push('system:command', 'reply')
  push('system:full-screen-event', 'yes')
  push('system:full-screen-event', true)
  expect(heard).toEqual(['reply', true])
})
