import { EventEmitter } from 'node:events'
import { type ClientRequest, type IncomingMessage, request as requestHttp } from 'node:http'
import { request as requestHttps } from 'node:https'
import type { ClientRequestConstructorOptions } from 'electron'

/** A request that tells of a redirect and leaves the next step to its caller. */
class HostRequest extends EventEmitter {
  private readonly url: URL
  private readonly request: ClientRequest
  private aborted = false

  constructor(options: ClientRequestConstructorOptions) {
    super()
    const { protocol = 'http:', hostname = '', port = '', path = '/', method = 'GET', headers = {} } = options
    this.url = new URL(options.url ?? `${protocol}//${hostname}:${port}${path}`)
    const send = this.url.protocol === 'https:' ? requestHttps : requestHttp
    this.request = send(this.url, { method, headers })
    this.request.on('response', (response) => this.receive(response, method))
    this.request.on('error', (error) => {
      if (!this.aborted) this.emit('error', error)
    })
  }

  private receive(response: IncomingMessage, method: string): void {
    const { statusCode = 0, headers } = response
    if (statusCode < 300 || statusCode > 399 || headers.location === undefined) {
      this.emit('response', response)
      return
    }
    response.resume()
    this.emit('redirect', statusCode, method, new URL(headers.location, this.url).href, headers)
  }

  setHeader(name: string, value: string): void {
    this.request.setHeader(name, value)
  }

  end(body?: string | Buffer): this {
    this.request.end(body)
    return this
  }

  abort(): void {
    if (this.aborted) return
    this.aborted = true
    this.request.destroy()
    this.emit('abort')
  }
}

export const net = {
  request: (options: ClientRequestConstructorOptions) => new HostRequest(options)
}
