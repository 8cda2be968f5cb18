import { timingSafeEqual } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { OAuthProvider } from '../../../shared/providers.ts'
import { SIGN_IN_CANCELLED } from '../../../shared/sign-in-cancelled.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'

/** What the browser shows, and how a refused consent is told in the application. */
export interface CallbackTexts {
  readonly received: string
  readonly declined: string
}

export interface OAuthCallback {
  readonly redirectUri: string
  /** The authorization code, once the browser has come back with it. */
  readonly code: Promise<string>
  close(): void
}

export interface CallbackOptions {
  readonly provider: OAuthProvider
  readonly state: string
  readonly signal: AbortSignal
  readonly texts: CallbackTexts
}

export type StartCallback = (options: CallbackOptions) => Promise<OAuthCallback>

const REQUEST_TIMEOUT_MS = 10_000
const TIMEOUT_CHECK_MS = 1000
const MAX_HEADERS = 30
const MAX_CODE_CHARS = 8192

const HEADERS = {
  'Content-Type': 'text/plain; charset=utf-8',
  'Cache-Control': 'no-store',
  Connection: 'close',
  'Content-Security-Policy': "default-src 'none'; frame-ancestors 'none'",
  'X-Content-Type-Options': 'nosniff'
}

/** Listens on this computer for the one request with which the browser brings the authorization back. */
export const startOAuthCallback: StartCallback = async ({ provider, state, signal, texts }) => {
  const { promise: code, resolve, reject } = Promise.withResolvers<string>()
  // Nobody may be waiting any more when it fails.
  code.catch(() => {})
  let ended = false

  const end = (settle: () => void) => {
    if (ended) return
    ended = true
    settle()
  }
  const fail = (message: string) => end(() => reject(new UserFacingError(message)))

  /** Answers the page's status and text, and ends the flow when the request is the one it waits for. */
  const answer = ({ method, url = '', headers }: IncomingMessage): readonly [number, string] => {
    const target = URL.parse(url, redirectUri)
    if (!target) return [400, 'Invalid callback.']
    if (method !== 'GET' || target.pathname !== '/' || headers.host !== host) return [404, 'Not found.']

    const query = target.searchParams
    if (ended || !sameText(query.get('state') ?? '', state)) {
      return [400, 'Invalid sign-in state. Return to Pelliwick and try again.']
    }
    const error = query.get('error')
    const received = query.get('code')
    if (error !== null || !received || received.length > MAX_CODE_CHARS) {
      fail(error === 'access_denied' ? texts.declined : 'Authorization failed. Please try again.')
      return [400, 'Sign-in did not finish. Return to Pelliwick to try again.']
    }
    end(() => resolve(received))
    return [200, texts.received]
  }

  const server = createServer({
    requestTimeout: REQUEST_TIMEOUT_MS,
    headersTimeout: REQUEST_TIMEOUT_MS,
    connectionsCheckingInterval: TIMEOUT_CHECK_MS
  })
  server.maxHeadersCount = MAX_HEADERS
  const stop = () => {
    server.close()
    server.closeIdleConnections()
  }
  server.on('request', (request, response) => {
    const [status, text] = answer(request)
    response.writeHead(status, HEADERS).end(text)
    if (status === 200) stop()
  })

  // A connection that can't be accepted is one the browser tries again.
  server.on('error', () => {})
  try {
    server.listen(0, '127.0.0.1')
    await once(server, 'listening')
  } catch (cause) {
    throw new UserFacingError('Could not start the local sign-in callback. Please try again.', { cause })
  }
  const address = server.address()
  if (typeof address !== 'object' || !address) {
    stop()
    throw new UserFacingError('Could not start the local sign-in callback.')
  }
  // Each provider accepts any port for its own spelling of this computer only.
  const host = `${provider === 'gmail' ? '127.0.0.1' : 'localhost'}:${address.port}`
  const redirectUri = `http://${host}/`

  const cancel = () => {
    fail(SIGN_IN_CANCELLED)
    stop()
    server.closeAllConnections()
  }
  if (signal.aborted) cancel()
  else signal.addEventListener('abort', cancel, { once: true })

  return {
    redirectUri,
    code,
    close() {
      signal.removeEventListener('abort', cancel)
      fail(SIGN_IN_CANCELLED)
      stop()
    }
  }
}

function sameText(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)]
  return left.length === right.length && timingSafeEqual(left, right)
}
