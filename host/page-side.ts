import { createWire, type Wire } from './wire.ts'

/** Text travels in slices, both ways: one large piece would block the page for as long as it takes. */
export const SLICE = 1024 * 1024

/** What the page sends through the binding; a request's last slice comes with its channel. No two pages share an id. */
export type PageMessage =
  | { readonly type: 'push'; readonly id: string; readonly text: string }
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
  const electron = (${createRenderer.toString()})(wire, ${JSON.stringify({ BINDING, RECEIVE, SLICE })})
  const run = new Function('require', 'process', 'module', 'exports', ${JSON.stringify(bridgeSource)})
  run(() => electron, { platform: ${JSON.stringify(platform)} }, { exports: {} }, {})
})()`
}

/** Runs in the page; see above. */
function createRenderer(
  wire: Wire,
  names: { readonly BINDING: string; readonly RECEIVE: string; readonly SLICE: number }
) {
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

  /** Resolves when the long requests so far have left, which no other may overtake. */
  let leaving: Promise<void> | undefined

  const post = (id: string, channel: string, text: string): Promise<PageAnswer> => {
    // At once, as a page that is being left has no later.
    if (!leaving && text.length <= names.SLICE) return send({ type: 'invoke', id, channel, text })
    const posted = (leaving ?? Promise.resolve()).then(async () => {
      let start = 0
      for (; start + names.SLICE < text.length; start += names.SLICE) {
        await send({ type: 'push', id, text: text.slice(start, start + names.SLICE) })
      }
      // Inside an object, lest the next request wait for the answer.
      return { answer: send({ type: 'invoke', id, channel, text: text.slice(start) }) }
    })
    const left = posted.then(() => {
      if (leaving === left) leaving = undefined
    })
    leaving = left
    return posted.then(({ answer }) => answer)
  }

  const invoke = async (channel: string, ...args: unknown[]): Promise<unknown> => {
    const id = `${page}.${++requests}`
    const answer = await post(id, channel, wire.encode(args))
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
