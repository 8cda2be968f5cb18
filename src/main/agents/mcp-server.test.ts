import { once } from 'node:events'
import { type IncomingMessage, request } from 'node:http'
import { connect } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { toolText } from './mcp-messages.ts'
import { McpHttpServer } from './mcp-server.ts'

const MIB = 1024 * 1024
const PING = { jsonrpc: '2.0', id: 1, method: 'ping' }

let token: string | null
let port: number
const onInitialize = vi.fn()
const askToken = vi.fn(() => token)
const server = new McpHttpServer({
  token: askToken,
  handlers: {
    serverInfo: { name: 'test', title: 'Test', version: '1' },
    instructions: 'Be kind.',
    tools: [{ name: 'echo' }, { name: 'break' }],
    callTool: async (tool, args) =>
      tool === 'echo' ? toolText(JSON.stringify(args)) : Promise.reject(new RangeError('secret')),
    onInitialize
  }
})
beforeAll(async () => {
  port = await server.listen(0)
})
beforeEach(() => {
  token = 'right'
})
afterAll(() => server.close())

interface Sent {
  readonly method?: string
  readonly path?: string
  readonly headers?: Readonly<Record<string, string>>
  readonly body?: unknown
}

function open({ method = 'POST', path = '/mcp', headers }: Sent) {
  const all = Object.entries({ authorization: 'Bearer right', ...headers }).map(([name, value]) => [
    name,
    value.replace('PORT', String(port))
  ])
  const sending = request({ host: '127.0.0.1', port, method, path, headers: Object.fromEntries(all), agent: false })
  const answer = once(sending, 'response').then(async ([response]: IncomingMessage[]) => {
    const body = response && (await text(response))
    return { status: response?.statusCode, headers: response?.headers, body: body && JSON.parse(body) }
  })
  return { sending, answer }
}

function send({ body = PING, ...sent }: Sent) {
  const { sending, answer } = open(sent)
  sending.end(sent.method ? undefined : typeof body === 'string' ? body : JSON.stringify(body))
  return answer
}

test.each<[string, Sent, number]>([
  ['a loopback name', { headers: { host: 'LOCALHOST:PORT' } }, 200],
  ['the IPv6 loopback name', { headers: { host: '[::1]:PORT' } }, 200],
  ['a name that was made to lead here', { headers: { host: 'evil.example:PORT' } }, 403],
  ['a name without the port', { headers: { host: 'localhost' } }, 403],
  ['a web page', { headers: { origin: 'https://localhost.evil.example' } }, 403],
  ['a sandboxed page', { headers: { origin: 'null' } }, 403],
  ['a page on this computer', { headers: { origin: 'http://localhost:3000' } }, 200],
  ['an editor', { headers: { origin: 'editor://app' } }, 200],
  ['another path, before its token', { path: '/mcp/', headers: { authorization: '' } }, 404],
  ['a query', { path: '/mcp?x=1' }, 200],
  ['a wrong token', { headers: { authorization: 'Bearer righ' } }, 401],
  ['another scheme', { headers: { authorization: 'Basic right' } }, 401],
  ['a loosely written token', { headers: { authorization: 'bearer \t right' } }, 200],
  ['a preflight', { method: 'OPTIONS', headers: { authorization: '' } }, 401],
  ['an event stream', { method: 'GET' }, 405],
  ['an unknown protocol', { headers: { 'mcp-protocol-version': '1999' } }, 400],
  ['the largest body', { body: JSON.stringify(PING).padEnd(MIB) }, 200],
  ['a larger one that doesn’t say so', { body: ' '.repeat(MIB + 1), headers: { 'transfer-encoding': 'chunked' } }, 413],
  ['one that says so and never comes', { body: '', headers: { 'content-length': String(MIB + 1) } }, 413],
  ['no JSON', { body: '{' }, 400],
  ['an empty batch', { body: [] }, 400],
  ['a batch of 21', { body: Array(21).fill(PING) }, 400],
  [
    'notifications and responses alone',
    {
      body: [
        { jsonrpc: '2.0', method: 'x' },
        { jsonrpc: '2.0', id: 1, result: {} }
      ]
    },
    202
  ]
])('%s', async (_what, sent, status) => {
  const answer = await send(sent)
  expect(answer.status).toBe(status)
  expect(answer.headers).toMatchObject({ 'cache-control': 'no-store' })
  expect(answer.headers).not.toHaveProperty('access-control-allow-origin')
})

test('while there is no token, none is right', async () => {
  token = null
  expect((await send({ headers: { authorization: 'Bearer null' } })).status).toBe(401)
})

test('a request that began under the old token ends with it', async () => {
  askToken.mockClear()
  const { sending, answer } = open({})
  sending.write(' ')
  await vi.waitUntil(() => askToken.mock.calls.length > 0, 15_000)
  token = 'new'
  sending.end(JSON.stringify(PING))
  expect((await answer).status).toBe(401)
})

test('no other address of this computer answers', async () => {
  await expect(once(connect(port, '127.0.0.2'), 'connect')).rejects.toThrow()
})

const call = (params: unknown) => ({ ...PING, method: 'tools/call', params })

test.each([
  [7, null, -32600, 'Invalid request: not a JSON-RPC 2.0 message.'],
  [{ jsonrpc: '2.0', id: 'a' }, 'a', -32600, 'Invalid request: no method.'],
  [{ ...PING, id: null }, null, -32600, 'Invalid request: the id must be a string or a number.'],
  [{ ...PING, id: 1.5, params: [] }, 1.5, -32602, 'Invalid params: expected an object.'],
  [{ ...PING, method: 'constructor' }, 1, -32601, 'Method not found: constructor'],
  [call({ name: 'send' }), 1, -32602, 'Unknown tool "send". The tools are echo, break.'],
  [call({}), 1, -32602, 'Unknown tool without a name. The tools are echo, break.'],
  [call({ name: 'break' }), 1, -32603, 'Internal error.']
])('%j is answered with an error', async (body, id, code, message) => {
  expect(await send({ body })).toMatchObject({ status: 200, body: { jsonrpc: '2.0', id, error: { code, message } } })
})

test('a batch is answered in its order, with the version that both speak', async () => {
  const hello = (params: object) => ({ ...PING, method: 'initialize', params })
  const { body } = await send({
    body: [
      call({ name: 'echo', arguments: null }),
      call({ name: 'echo', arguments: [] }),
      hello({ protocolVersion: '2025-03-26', clientInfo: { name: ' Agent ', version: ' ' } }),
      hello({ protocolVersion: '2099-01-01', clientInfo: { name: ' ' } })
    ]
  })
  expect(body).toMatchObject([
    { result: toolText('{}') },
    { result: { ...toolText('The arguments must be a JSON object.'), isError: true } },
    { result: { protocolVersion: '2025-03-26' } },
    { result: { protocolVersion: '2025-11-25' } }
  ])
  expect(onInitialize.mock.calls).toEqual([[{ name: 'Agent' }]])
})
