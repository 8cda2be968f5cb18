import { type IpcMainInvokeEvent, ipcMain } from 'electron'
import { IPC, type RequestChannel, type Requests } from '../../bridge/channels.ts'

/** Where the application's own page comes from. */
export interface PageAddress {
  readonly fileUrl: string
  /** An unpackaged build may load the page from a development server instead. */
  readonly devServer: string | null
}

/** The parts of a request's event that tell who asks. */
export type RequestSender = Pick<IpcMainInvokeEvent, 'sender' | 'senderFrame'>

/**
 * Gets what the page sent, unchecked: the types say what a well-behaved page sends, the request door makes
 * sure of it.
 */
export type RequestHandler<Channel extends RequestChannel> = (
  event: RequestSender,
  ...args: Partial<Parameters<Requests[Channel]>>
) => ReturnType<Requests[Channel]> | Promise<ReturnType<Requests[Channel]>>

export interface TrustedIpc {
  handle<Channel extends RequestChannel>(channel: Channel, handler: RequestHandler<Channel>): void
}

/**
 * Only the main frame of the application's own page may ask for anything. Both the frame and its address
 * count: mail is shown in frames that share the page's origin.
 */
function isTrustedSender({ senderFrame }: RequestSender, page: PageAddress): boolean {
  if (!senderFrame || senderFrame.parent !== null) return false
  if (page.devServer === null) return senderFrame.url.replace(/[?#].*$/s, '') === page.fileUrl
  const origin = URL.parse(senderFrame.url)?.origin
  return origin !== undefined && origin === URL.parse(page.devServer)?.origin
}

/**
 * Every request of every service passes this check of who asks. The page may ask before the services are there:
 * what it asks waits until `registered` has settled.
 */
export function createTrustedIpc(page: PageAddress, registered: Promise<void>): TrustedIpc {
  const handlers = new Map<string, (event: RequestSender, ...args: never) => unknown>()
  for (const channel of Object.values(IPC)) {
    ipcMain.handle(channel, async (event, ...args) => {
      // At once: later the frame may be gone, or show something else.
      if (!isTrustedSender(event, page)) throw new Error('Blocked a request from an untrusted page.')
      await registered
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`Nothing answers '${channel}'.`)
      return handler(event, ...(args as never))
    })
  }
  return {
    handle(channel, handler) {
      if (handlers.has(channel)) throw new Error(`Something answers '${channel}' already.`)
      handlers.set(channel, handler)
    }
  }
}
