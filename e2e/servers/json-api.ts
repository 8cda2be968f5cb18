import { createServer } from 'node:http'
import { refusal } from './model.ts'
import { serve } from './web-server.ts'

export interface ApiRequest {
  /** As in "POST /v1/auth/login". */
  readonly route: string
  readonly url: URL
  readonly headers: Headers
  /** The bearer credential; empty without one. */
  readonly token: string
  readonly text: string
  readonly body: Readonly<Record<string, unknown>>
  readonly signal: AbortSignal
}

export type ApiHandler = (request: ApiRequest) => Response | Promise<Response>

export interface JsonApi {
  readonly url: string
  /** All that it was sent, oldest first. */
  readonly requests: readonly ApiRequest[]
  /** Adds a route or replaces it. One that ends in "*" takes every path that begins so. */
  route(route: string, handler: ApiHandler): void
  stop(): Promise<void>
}

/** Plain http on this computer; what has no route is answered with 404. */
export async function startJsonApi(): Promise<JsonApi> {
  const routes = new Map<string, ApiHandler>()
  const requests: ApiRequest[] = []
  const handlerOf = (route: string) =>
    routes.get(route) ?? [...routes].find(([name]) => name.endsWith('*') && route.startsWith(name.slice(0, -1)))?.[1]

  const { port, stop } = await serve(createServer(), 'http', async (raw) => {
    const { method, headers, signal } = raw
    const url = new URL(raw.url)
    const text = await raw.text()
    const token = headers.get('Authorization')?.replace(/^Bearer /, '') ?? ''
    const request = {
      route: `${method} ${url.pathname}`,
      url,
      headers,
      token,
      text,
      body: JSON.parse(text || '{}'),
      signal
    }
    requests.push(request)
    return handlerOf(request.route)?.(request) ?? refusal(404)
  })
  return { url: `http://127.0.0.1:${port}`, requests, route: (route, handler) => void routes.set(route, handler), stop }
}
