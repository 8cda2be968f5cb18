import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { AGENT_MCP_PATH } from '../../shared/agents.ts'
import { errorAnswer, errorClass, JSON_RPC_ERRORS } from './json-rpc.ts'
import { handleMcpMessage, isProtocolVersion, MCP_PROTOCOL_VERSIONS, type McpHandlers } from './mcp-messages.ts'
import { hasToken, isAllowedOrigin, isLoopbackHost } from './who-asks.ts'

const MAX_MCP_BODY_BYTES = 1024 * 1024
const MAX_BATCH_MESSAGES = 20
const MAX_QUOTED_VERSION_CHARS = 40
const REQUEST_TIMEOUT_MS = 30_000
const HEADERS_TIMEOUT_MS = 15_000
/** How late the two may strike; by default another 30 seconds. */
const TIMEOUT_CHECK_MS = 2000

interface McpServerOptions {
  /** Asked for each request, so that a new token holds at once. */
  readonly token: () => string | null
  readonly handlers: McpHandlers
  readonly maxBodyBytes?: number
}

interface Reply {
  readonly status: number
  readonly body?: object
  readonly headers?: Readonly<Record<string, string>>
}

/** MCP over HTTP in its plain form: each message a POST, each answer one JSON body, nothing kept in between. */
export class McpHttpServer {
  private readonly options: McpServerOptions
  private running: { readonly server: Server; readonly port: number } | null = null

  constructor(options: McpServerOptions) {
    this.options = options
  }

  get port(): number | null {
    return this.running?.port ?? null
  }

  /** Answers the port that was bound; for 0 the system chooses one. */
  async listen(wanted: number): Promise<number> {
    await this.close()
    const server = createServer(
      {
        requestTimeout: REQUEST_TIMEOUT_MS,
        headersTimeout: HEADERS_TIMEOUT_MS,
        connectionsCheckingInterval: TIMEOUT_CHECK_MS,
        // A request without one gets our own refusal.
        requireHostHeader: false
      },
      (request, response) => void this.handle(request, response)
    )
    await once(server.listen(wanted, '127.0.0.1'), 'listening')
    server.on('error', (error) => console.error(`[agents] the MCP server failed: ${error.message}`))
    const { port } = server.address() as AddressInfo
    this.running = { server, port }
    return port
  }

  async close(): Promise<void> {
    if (!this.running) return
    const { server } = this.running
    this.running = null
    const closed = new Promise((resolve) => server.close(resolve))
    server.closeAllConnections()
    await closed
  }

  private async handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      send(response, this.refusal(request) ?? (await this.route(request)))
    } catch (error) {
      console.error(`[agents] could not answer an MCP request (${errorClass(error)})`)
      if (response.headersSent || response.destroyed) return
      send(response, rpcFailure(500, JSON_RPC_ERRORS.internal, 'Internal error.'))
    }
  }

  /** What the headers alone decide. No CORS header is ever sent, so no web page reads an answer. */
  private refusal({ headers, url = '', method }: IncomingMessage): Reply | null {
    const { port } = this
    if (port === null || !isLoopbackHost(headers.host, port) || !isAllowedOrigin(headers.origin)) {
      return { status: 403, body: { error: 'Only agents on this computer can connect to Pelliwick.' } }
    }
    const isElsewhere = url.split('?', 1)[0] !== AGENT_MCP_PATH
    if (!hasToken(headers.authorization, this.options.token())) {
      const body = { error: 'The token is missing or wrong. Copy the setup again from Pelliwick → Settings → MCP.' }
      // Some clients then look for a sign-in page, and show its 404 to their user as the cause.
      if (isElsewhere) return { status: 404, body }
      return { status: 401, body, headers: { 'WWW-Authenticate': 'Bearer realm="Pelliwick"' } }
    }
    if (isElsewhere) return { status: 404, body: { error: `Not found. Pelliwick serves MCP at ${AGENT_MCP_PATH}.` } }
    if (method !== 'POST') {
      const error = 'Pelliwick answers MCP requests sent with POST; it has no event stream.'
      return { status: 405, body: { error }, headers: { Allow: 'POST' } }
    }
    const version = headers['mcp-protocol-version']?.toString()
    if (version === undefined || isProtocolVersion(version)) return null
    const asked = version.slice(0, MAX_QUOTED_VERSION_CHARS)
    const message = `Unsupported MCP-Protocol-Version "${asked}". Pelliwick speaks ${MCP_PROTOCOL_VERSIONS.join(', ')}.`
    return rpcFailure(400, JSON_RPC_ERRORS.invalidRequest, message)
  }

  private async route(request: IncomingMessage): Promise<Reply> {
    const { handlers, maxBodyBytes = MAX_MCP_BODY_BYTES } = this.options
    const body = await readBody(request, maxBodyBytes)
    if (body === 'too-large') return rpcFailure(413, JSON_RPC_ERRORS.invalidRequest, 'The request is too large.')
    // A slow body must not carry a token past its end.
    const late = this.refusal(request)
    if (late) return late

    let sent: unknown
    try {
      sent = JSON.parse(body.toString('utf8'))
    } catch {
      return rpcFailure(400, JSON_RPC_ERRORS.parse, 'Parse error: the body is not JSON.')
    }
    const messages: readonly unknown[] = Array.isArray(sent) ? sent : [sent]
    if (messages.length === 0 || messages.length > MAX_BATCH_MESSAGES) {
      const message = `Invalid request: send one message, or at most ${MAX_BATCH_MESSAGES} in a batch.`
      return rpcFailure(400, JSON_RPC_ERRORS.invalidRequest, message)
    }
    const handled = await Promise.all(messages.map((message) => handleMcpMessage(message, handlers)))
    const answers = handled.filter((answer) => answer !== null)
    const [first] = answers
    return first ? { status: 200, body: Array.isArray(sent) ? answers : first } : { status: 202 }
  }
}

function rpcFailure(status: number, code: number, message: string): Reply {
  return { status, body: errorAnswer(null, code, message) }
}

function send(response: ServerResponse, { status, body, headers }: Reply): void {
  const text = body ? JSON.stringify(body) : ''
  response.writeHead(status, {
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
    ...(body && { 'Content-Type': 'application/json; charset=utf-8' }),
    'Content-Length': Buffer.byteLength(text),
    ...headers
  })
  response.end(text)
}

/** What goes beyond the limit is read and dropped: a client that is still sending wouldn't hear the refusal. */
async function readBody(request: IncomingMessage, limit: number): Promise<Buffer | 'too-large'> {
  if (Number(request.headers['content-length']) > limit) return 'too-large'
  const chunks: Buffer[] = []
  let total = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    total += chunk.length
    if (total <= limit) chunks.push(chunk)
  }
  return total > limit ? 'too-large' : Buffer.concat(chunks)
}
