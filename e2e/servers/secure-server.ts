import { readFileSync } from 'node:fs'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { certificates, createCertificates } from './certificates.ts'

export interface SecureServer {
  readonly port: number
  stop(): Promise<void>
}

/** What a request brings, its body read whole. */
export type Answer = (request: Request) => Response | Promise<Response>

/** An HTTPS server for the names of our test certificate that answers with the platform's own Request and Response. */
export async function startSecureServer(answer: Answer): Promise<SecureServer> {
  createCertificates()
  const server = createServer({ key: readFileSync(certificates.key), cert: readFileSync(certificates.certificate) })
  server.on('request', async (message, response) => {
    try {
      const { method = 'GET', headers, url = '/' } = message
      const body = await buffer(message)
      const request = new Request(`https://${headers.host}${url}`, {
        method,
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
