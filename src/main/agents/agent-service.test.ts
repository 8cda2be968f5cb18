import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AgentToolAnswer } from '../../bridge/agents.ts'
import { type AgentCollaborators, AgentService } from './agent-service.ts'
import { McpHttpServer } from './mcp-server.ts'

function setUp(settings: Record<string, unknown> = {}, others: Partial<AgentCollaborators> = {}) {
  const secrets = new Map<string, string>()
  const runTool = vi.fn<AgentCollaborators['runTool']>(async () => ({
    ok: true,
    label: 'Looked',
    result: { mailboxes: [] }
  }))
  const store = { get: (key: string) => settings[key], assign: vi.fn((patch) => void Object.assign(settings, patch)) }
  const service = new AgentService({
    store,
    secrets: { get: (key) => secrets.get(key) ?? null, set: (key, value) => void secrets.set(key, value) },
    version: '1',
    runTool,
    writeClipboard() {},
    onStateChange() {},
    defaultPort: 0,
    ...others
  })
  onTestFinished(() => service.stop())
  const ask = async (method: string, params: object) => {
    const headers = { authorization: `Bearer ${secrets.get('agents.token')}` }
    const body = JSON.stringify({ jsonrpc: '2.0', id: 1, method, params })
    return (await (await fetch(service.getState().url, { method: 'POST', headers, body })).json()).result
  }
  const call = async (name: string, args: object = {}): Promise<string> =>
    (await ask('tools/call', { name, arguments: args })).content[0].text
  return { service, settings, store, runTool, ask, call }
}

async function takenPort(): Promise<number> {
  const other = createServer().listen(0, '127.0.0.1')
  onTestFinished(() => void other.close())
  await once(other, 'listening')
  return (other.address() as AddressInfo).port
}

test.each([undefined, 80, 5000.5, '5000'])(
  'with the saved port %s, a taken default gives way to a free one',
  async (port) => {
    const { service, settings } = setUp({ port }, { defaultPort: await takenPort() })
    const { status, url } = await service.setEnabled(true)
    expect([status, url]).toEqual([{ phase: 'running' }, `http://127.0.0.1:${settings.port}/mcp`])
  }
)

test('a port that agents know is left only when the user says so', async () => {
  const port = await takenPort()
  const { service, settings } = setUp({ enabled: true, port })
  expect((await service.start()).status).toEqual({
    phase: 'error',
    portInUse: true,
    message: expect.stringContaining(`Another program is using port ${port},`)
  })
  const before = service.getState()
  const after = await service.changePort()
  expect(after.status.phase).toBe('running')
  expect(settings.port).not.toBe(port)
  expect(after.tokenHint, 'the program on the old port may hold that token').not.toBe(before.tokenHint)
})

test.each([
  ['EACCES', true],
  ['EMFILE', undefined]
])('after %s another port is offered: %s', async (code, portInUse) => {
  vi.spyOn(McpHttpServer.prototype, 'listen').mockRejectedValueOnce(Object.assign(new Error(code), { code }))
  const { status } = await setUp({ enabled: true, port: 50_000 }).service.start()
  expect({ ...status, message: '' }).toEqual({ phase: 'error', message: '', portInUse })
})

test('a full disk doesn’t keep the server at “starting”', async () => {
  const { service, store } = setUp({ enabled: true })
  store.assign.mockImplementation(() => {
    throw new Error('ENOSPC')
  })
  expect((await service.start()).status.phase).toBe('running')
})

test('without a keyring access stays off, and the next change still runs', async () => {
  const set = () => {
    throw new Error('No keyring.')
  }
  const { service } = setUp({}, { secrets: { get: () => null, set } })
  await expect(service.setEnabled(true)).rejects.toThrow('No keyring.')
  expect(await service.changePort()).toMatchObject({ enabled: false, status: { phase: 'off' } })
  await expect(service.copyConnection('other')).rejects.toThrow('Turn on agent access first.')
})

test('on and off in one breath ends off, and on again keeps the token', async () => {
  const { service } = setUp()
  const [on, off] = await Promise.all([service.setEnabled(true), service.setEnabled(false)])
  expect(off.status.phase).toBe('off')
  await expect(fetch(on.url)).rejects.toThrow()
  expect((await service.setEnabled(true)).tokenHint).toBe(on.tokenHint)
})

test('the five latest agents are known, each once, and none by the name under which its bridge tries the line', async () => {
  const { service, ask } = setUp()
  await service.setEnabled(true)
  for (const name of [...'abcdefc', 'mcp-remote-fallback-test']) await ask('initialize', { clientInfo: { name } })
  expect(service.getState().clients.map(({ name }) => name)).toEqual([...'cfedb'])
})

test('arguments are cleaned before the page sees them, or it sees none', async () => {
  const { service, runTool, call } = setUp()
  await service.setEnabled(true)
  expect(await call('search_mail', { query: 2024, from: null, unread: 'true', limit: '5', other: 1 })).toBe(
    '{\n  "mailboxes": []\n}'
  )
  expect(await call('search_mail', { limit: 51 })).toMatch(/^Invalid search_mail arguments \(limit\): .+\.$/)
  expect(await call('read_mail', { id: ' ' })).toMatch(/^Invalid read_mail arguments \(id\)/)
  expect(runTool.mock.calls).toEqual([['search_mail', { query: '2024', unread: true, limit: 5 }]])
  expect(service.getState().activity).toMatchObject([
    { label: 'Could not open an email', ok: false },
    { label: 'Could not search mail', ok: false },
    { label: 'Looked', ok: true }
  ])
})

test('a fifth question at once is turned away and leaves no trace', async () => {
  const { service, runTool, call } = setUp()
  await service.setEnabled(true)
  const { promise, resolve } = Promise.withResolvers<AgentToolAnswer>()
  runTool.mockReturnValue(promise)
  const calls = Array.from({ length: 5 }, () => call('list_todos'))
  expect(await Promise.race(calls)).toBe('Pelliwick is busy with other requests. Try again in a moment.')
  resolve({ ok: false, error: 'Gone.' })
  await Promise.all(calls)
  expect(service.getState().activity).toHaveLength(4)
  expect(await call('list_todos')).toBe('Gone.')
})
