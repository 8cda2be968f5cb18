import { EventEmitter } from 'node:events'
import { type ClientRequest, type IncomingMessage, request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import { PassThrough } from 'node:stream'
import { createGunzip } from 'node:zlib'
import type { ClientRequestConstructorOptions } from 'electron'

const REDIRECTS: readonly number[] = [301, 302, 303, 307, 308]

/**
 * A request that tells of a redirect and leaves the next step to its caller. Unlike Node's, it asks for packed
 * answers and unpacks them, and tells of a body that breaks off twice: whoever misses either ends the process.
 */
class HostRequest extends EventEmitter {
  private readonly url: URL
  private readonly request: ClientRequest
  private body: PassThrough | undefined
  private aborted = false
  private over = false

  constructor(options: ClientRequestConstructorOptions) {
    super()
    const { protocol = 'http:', hostname = '', port = '', path = '/', method = 'GET', headers = {} } = options
    this.url = new URL(options.url ?? `${protocol}//${hostname}:${port}${path}`)
    const send = this.url.protocol === 'https:' ? requestHttps : requestHttp
    this.request = send(this.url, { method, headers: { 'Accept-Encoding': 'gzip', ...headers } })
    this.request.on('response', (response) => this.receive(response, method))
    this.request.on('error', (error) => this.finish(error))
  }

  private receive(response: IncomingMessage, method: string): void {
    const { statusCode = 0, statusMessage, headers } = response
    response.on('error', () => this.finish(new Error('net::ERR_CONNECTION_CLOSED')))
    if (REDIRECTS.includes(statusCode) && headers.location !== undefined) {
      const target = URL.parse(headers.location, this.url.href)
      if (target) this.emit('redirect', statusCode, method, target.href, headers)
      // Unless the caller has aborted meanwhile.
      this.finish(new Error(target ? 'Redirect was cancelled' : 'net::ERR_INVALID_REDIRECT'))
      return
    }
    // The headers go on telling the packed length.
    const body = headers['content-encoding'] === 'gzip' ? response.pipe(createGunzip()) : response
    body.on('error', () => this.finish(new Error('net::ERR_CONTENT_DECODING_FAILED')))
    this.body = body.pipe(new PassThrough())
    this.emit('response', Object.assign(this.body, { statusCode, statusMessage, headers }))
  }

  setHeader(name: string, value: string): void {
    this.request.setHeader(name, value)
  }

  end(body?: string | Buffer): this {
    this.request.end(body)
    return this
  }

  /** A body that is under way then neither ends nor fails: it only closes. */
  abort(): void {
    if (!this.aborted) process.nextTick(() => this.emit('abort'))
    this.aborted = true
    this.finish()
  }

  private finish(error?: Error): void {
    if (this.over) return
    this.over = true
    this.request.destroy()
    this.body?.destroy(error)
    if (error) this.emit('error', error)
  }
}

export const net = {
  request: (options: ClientRequestConstructorOptions) => new HostRequest(options)
}
