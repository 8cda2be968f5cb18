import { type IpcMainInvokeEvent, ipcMain } from 'electron'
import type { RequestChannel, Requests } from '../../bridge/channels.ts'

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

/** Every request of every service passes this check of who asks. */
export function createTrustedIpc(page: PageAddress): TrustedIpc {
  return {
    handle<Channel extends RequestChannel>(channel: Channel, handler: RequestHandler<Channel>) {
      ipcMain.handle(channel, (event, ...args) => {
        if (!isTrustedSender(event, page)) throw new Error('Blocked a request from an untrusted page.')
        return handler(event, ...(args as Partial<Parameters<Requests[Channel]>>))
      })
    }
  }
}
