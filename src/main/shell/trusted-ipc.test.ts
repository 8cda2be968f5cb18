/*
 * Checks who is answered and when, with `ipcMain` replaced by a map from which the test calls the
 * handlers directly.
 */
import { expect, test, vi } from 'vitest'
import { IPC } from '../../bridge/channels.ts'
import { createTrustedIpc } from './trusted-ipc.ts'

/**
 * Vitest moves `vi.mock` above the imports, so the map it uses has to be hoisted as well.
 */
const handlers = vi.hoisted(() => new Map<string, (event: unknown) => Promise<unknown>>())
vi.mock('electron', () => ({ ipcMain: { handle: handlers.set.bind(handlers) } }))

const fileUrl = 'file:///program/index.html'
const ask = (channel: string, url = fileUrl) => handlers.get(channel)?.({ senderFrame: { url, parent: null } })

test('a request that comes before the services waits for them, but a stranger’s is refused at once', async () => {
  const registered = Promise.withResolvers<void>()
  const ipc = createTrustedIpc({ fileUrl, devServer: null }, registered.promise)
  const early = ask(IPC.accountsList)
  await expect(ask(IPC.accountsList, 'https://mail.example/')).rejects.toThrow('untrusted page')

  ipc.handle(IPC.accountsList, () => [])
  registered.resolve()
  expect(await early).toEqual([])
  // Registration is over, so a channel without a handler fails instead of waiting.
  await expect(ask(IPC.mailSync)).rejects.toThrow('Nothing answers')
})
