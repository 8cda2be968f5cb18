import { lookup } from 'node:dns/promises'
import { EventEmitter } from 'node:events'
import type { ResolvedHost } from 'electron'
import type { BrowserContext, Route } from 'playwright-core'

type SchemeHandler = (request: Request) => Response | Promise<Response>

const schemes = new Map<string, SchemeHandler>()

export const protocol = {
  registerSchemesAsPrivileged() {},
  handle(scheme: string, handler: SchemeHandler) {
    schemes.set(`${scheme}:`, handler)
  }
}

/** The one profile there is; its downloads are announced here. */
export const defaultSession = Object.assign(new EventEmitter(), {
  protocol,
  /** Accepted, and never called. */
  webRequest: { onBeforeSendHeaders() {}, onHeadersReceived() {} },
  setPermissionRequestHandler() {},
  setPermissionCheckHandler() {},
  addWordToSpellCheckerDictionary: () => false,
  getUserAgent: () => 'Pelliwick',
  /** The host knows no proxies. */
  resolveProxy: async () => 'DIRECT',
  async resolveHost(host: string): Promise<ResolvedHost> {
    const entries = await lookup(host, { all: true })
    return { endpoints: entries.map(({ address, family }) => ({ address, family: family === 6 ? 'ipv6' : 'ipv4' })) }
  }
})

/** Answers a request to one of the application's own schemes; false when it is none. */
export async function answerOwnScheme(context: BrowserContext, route: Route): Promise<boolean> {
  const request = route.request()
  const handler = schemes.get(URL.parse(request.url())?.protocol ?? '')
  if (!handler) return false
  const gaveUp = new AbortController()
  const stop = (failed: unknown) => {
    if (failed === request) gaveUp.abort()
  }
  context.on('requestfailed', stop)
  try {
    const response = await handler(new Request(request.url(), { signal: gaveUp.signal }))
    const body = Buffer.from(await response.arrayBuffer())
    await route.fulfill({ status: response.status, headers: Object.fromEntries(response.headers), body })
  } catch {
    // Nothing to abort where the page has gone on without it.
    await route.abort().catch(() => {})
  } finally {
    context.off('requestfailed', stop)
  }
  return true
}
