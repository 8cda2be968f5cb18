/*
 * Answers the page's requests in the main process. Handlers are shared by all windows, while each
 * `createRequests` call keeps its own unfinished texts by request id. Pushed slices gather until
 * `invoke` brings the last one and runs the handler; its answer carries the first slice, and
 * `pull` fetches the others.
 */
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

/** Answers one window's requests. Long ones are kept until they are whole, long answers until their last slice is pulled. */
export function createRequests(sender: IpcMainInvokeEvent['sender']) {
  const incoming = new Map<string, string>()
  const outgoing = new Map<string, string[]>()

  return async (frame: Frame, message: PageMessage): Promise<PageAnswer> => {
    const { id } = message
    switch (message.type) {
      case 'push':
        // Slices are joined as they come, so the page must send them in order.
        incoming.set(id, (incoming.get(id) ?? '') + message.text)
        return { ok: true, text: '', slices: 0 }
      case 'pull':
        return pull(id, message.index)
      case 'invoke': {
        const args = nodeWire.decode((incoming.get(id) ?? '') + message.text) as unknown[]
        incoming.delete(id)
        const event = { sender, senderFrame: describeFrame(frame) } as IpcMainInvokeEvent
        const { ok, text } = await answer(message.channel, event, args)
        // A text of 2,500,000 characters makes three slices; an empty one still counts as one.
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

  function pull(id: string, index: number): PageAnswer {
    const slices = outgoing.get(id) ?? []
    // Pulling the last slice frees them all, so it must be asked for last.
    if (index === slices.length - 1) outgoing.delete(id)
    return { ok: true, text: slices[index] ?? '', slices: slices.length }
  }
}

async function answer(channel: string, event: IpcMainInvokeEvent, args: unknown[]) {
  try {
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    // Awaited inside the `try`, so a handler's rejected promise also becomes a failed answer.
    return { ok: true, text: nodeWire.encode(await handler(event, ...args)) }
  } catch (error) {
    // Keeps the error's name and message, as in "TypeError: no such thing", without its stack.
    return { ok: false, text: nodeWire.encode(String(error)) }
  }
}

function describeFrame(frame: Frame): object {
  // Climbs to the main frame, whose parent is null.
  const parent = frame.parentFrame()
  return {
    url: frame.url(),
    origin: URL.parse(frame.url())?.origin ?? 'null',
    parent: parent ? describeFrame(parent) : null
  }
}
