import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'

export interface WebServer {
  readonly port: number
  stop(): Promise<void>
}

/** What a request brings, its body read whole. Its signal tells when the line is closed. */
export type Answer = (request: Request) => Response | Promise<Response>

/** Lets the server listen on this computer and answer with the platform's own Request and Response. */
export async function serve(server: Server, scheme: 'http' | 'https', answer: Answer): Promise<WebServer> {
  server.on('request', async (message, response) => {
    try {
      const { method = 'GET', headers, url = '/' } = message
      const body = await buffer(message)
      const line = new AbortController()
      response.on('close', () => line.abort())
      const request = new Request(`${scheme}://${headers.host}${url}`, {
        method,
        signal: line.signal,
        headers: Object.entries(headers).flatMap(([name, value]) => (typeof value === 'string' ? [[name, value]] : [])),
        ...(body.length > 0 && { body })
      })
      const result = await answer(request)
      response.writeHead(result.status, Object.fromEntries(result.headers))
      if (result.body)
        Readable.fromWeb(result.body as never)
          .on('error', () => response.destroy())
          .pipe(response)
      else response.end()
    } catch (error) {
      // A stand-in that fails must show as such, not as one of the provider's refusals.
      console.error('A stand-in failed:', error)
      response.destroy()
    }
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    port: (server.address() as AddressInfo).port,
    async stop() {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    }
  }
}
