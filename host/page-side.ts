import { createWire, type Wire } from './wire.ts'

/** Text reaches the page in slices: one large piece would block it for as long as it takes. */
export const SLICE = 1024 * 1024

/**
 * What the page sends through the binding. A request is one message, so that a reload can't leave half of it
 * behind, and no two pages share an id.
 */
export type PageMessage =
  | { readonly type: 'invoke'; readonly id: string; readonly channel: string; readonly text: string }
  | { readonly type: 'pull'; readonly id: string; readonly index: number }

/** The answer's first slice and how many there are. */
export interface PageAnswer {
  readonly ok: boolean
  readonly text: string
  readonly slices: number
}

export const BINDING = '__host'
export const RECEIVE = '__hostReceive'

/**
 * The script that runs before the page: the renderer's half of the messages, then the application's own
 * bridge script with `require('electron')` answered.
 */
export function pageScript(bridgeSource: string, platform: string): string {
  return `(() => {
  if (window !== window.top) return
  const wire = (${createWire.toString()})({
    encode: (bytes) => bytes.toBase64(),
    decode: (text) => Uint8Array.fromBase64(text)
  })
  const electron = (${createRenderer.toString()})(wire, ${JSON.stringify({ BINDING, RECEIVE })})
  const run = new Function('require', 'process', 'module', 'exports', ${JSON.stringify(bridgeSource)})
  run(() => electron, { platform: ${JSON.stringify(platform)} }, { exports: {} }, {})
})()`
}

/** Runs in the page; see above. */
function createRenderer(wire: Wire, names: { readonly BINDING: string; readonly RECEIVE: string }) {
  type Handler = (event: object, ...args: unknown[]) => void
  type Binding = (message: PageMessage) => Promise<PageAnswer>

  const world = window as unknown as Record<string, unknown>
  const send = world[names.BINDING] as Binding
  const handlers = new Map<string, Set<Handler>>()
  const page = crypto.getRandomValues(new Uint32Array(2)).join('-')
  let requests = 0
  let received = ''

  // Called by the host for each slice of a push; the channel comes with the last one.
  world[names.RECEIVE] = (text: string, channel: string | null) => {
    received += text
    if (channel === null) return
    const payload = received
    received = ''
    for (const handler of [...(handlers.get(channel) ?? [])]) handler({}, wire.decode(payload))
  }

  const invoke = async (channel: string, ...args: unknown[]): Promise<unknown> => {
    const id = `${page}.${++requests}`
    const answer = await send({ type: 'invoke', id, channel, text: wire.encode(args) })
    const slices = [answer.text]
    while (slices.length < answer.slices) slices.push((await send({ type: 'pull', id, index: slices.length })).text)
    const value = wire.decode(slices.join(''))
    if (!answer.ok) throw new Error(`Error invoking remote method '${channel}': ${value}`)
    return value
  }

  return {
    contextBridge: {
      exposeInMainWorld(name: string, api: object) {
        world[name] = Object.freeze(api)
      }
    },
    ipcRenderer: {
      invoke,
      on(channel: string, handler: Handler) {
        handlers.set(channel, (handlers.get(channel) ?? new Set()).add(handler))
      },
      removeListener(channel: string, handler: Handler) {
        handlers.get(channel)?.delete(handler)
      }
    }
  }
}
