import type { IpcMain, IpcMainInvokeEvent } from 'electron'
import type { Frame } from 'playwright-core'
import { type PageAnswer, type PageMessage, SLICE } from './page-side.ts'
import { nodeWire } from './wire.ts'

type Handler = Parameters<IpcMain['handle']>[1]

const handlers = new Map<string, Handler>()

export const ipcMain: Pick<IpcMain, 'handle' | 'removeHandler'> = {
  handle(channel, handler) {
    if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
    handlers.set(channel, handler)
  },
  removeHandler(channel) {
    handlers.delete(channel)
  }
}

/** The page's half of one window's requests: puts slices together and hands whole requests on. */
export function createRequests(sender: IpcMainInvokeEvent['sender']) {
  const incoming = new Map<number, string[]>()
  const outgoing = new Map<number, string[]>()

  return async (frame: Frame, message: PageMessage): Promise<PageAnswer> => {
    const { id } = message
    switch (message.type) {
      case 'slice':
        incoming.set(id, [...(incoming.get(id) ?? []), message.text])
        return { ok: true, text: '', slices: 1 }
      case 'pull':
        return pull(id, message.index)
      case 'invoke': {
        const args = nodeWire.decode((incoming.get(id) ?? ['[]']).join('')) as unknown[]
        incoming.delete(id)
        const event = { sender, senderFrame: describeFrame(frame) } as IpcMainInvokeEvent
        const { ok, text } = await answer(message.channel, event, args)
        const slices = Math.max(1, Math.ceil(text.length / SLICE))
        if (slices > 1) {
          outgoing.set(
            id,
            Array.from({ length: slices }, (_, index) => text.slice(index * SLICE, (index + 1) * SLICE))
          )
        }
        return { ok, text: text.slice(0, SLICE), slices }
      }
    }
  }

  function pull(id: number, index: number): PageAnswer {
    const slices = outgoing.get(id) ?? []
    if (index === slices.length - 1) outgoing.delete(id)
    return { ok: true, text: slices[index] ?? '', slices: slices.length }
  }
}

async function answer(channel: string, event: IpcMainInvokeEvent, args: unknown[]) {
  try {
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return { ok: true, text: nodeWire.encode(await handler(event, ...args)) }
  } catch (error) {
    return { ok: false, text: nodeWire.encode(String(error)) }
  }
}

function describeFrame(frame: Frame): object {
  const parent = frame.parentFrame()
  return {
    url: frame.url(),
    origin: URL.parse(frame.url())?.origin ?? 'null',
    parent: parent ? describeFrame(parent) : null
  }
}
