import { setTimeout as pause } from 'node:timers/promises'
import { inspect } from 'node:util'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type AiProvider, startAiProvider } from '../../../../e2e/servers/ai-provider.ts'
import { completion, eventStream, events, refusal, silence } from '../../../../e2e/servers/model.ts'
import { prompt } from '../prompt-text.ts'
import { type ChatParams, JSON_ANSWER } from './chat.ts'
import { ChatClient } from './chat-client.ts'
import { SseDecoder } from './event-stream.ts'
import { createProviderClient } from './provider-client.ts'

const QUOTA_USED_UP = 'You have used this month’s Pelliwick AI quota. It resets at the start of next month.'

const PARAMS: ChatParams = {
  messages: [{ role: 'user', content: prompt`Hi` }],
  max_tokens: 9,
  temperature: 0.1,
  response_format: JSON_ANSWER
}

let server: AiProvider
beforeEach(async () => {
  server = await startAiProvider()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  vi.restoreAllMocks()
  await server.stop()
})

const service = (retryDelayMs = 0) => new ChatClient({ baseUrl: server.url, token: server.key.apiKey, retryDelayMs })
const own = (changes = {}) => createProviderClient({ ...server.key, ...changes }, { retryDelayMs: 0 })
const complete = (client: ChatClient, timeoutMs = 20_000) => client.complete(PARAMS, { timeoutMs })
const answers = (...all: (Response | string)[]) => {
  server.model.answer = () => all.shift() ?? 'fine'
}

async function stream(client: ChatClient, firstByteTimeoutMs = 20_000) {
  const deltas: string[] = []
  return { ...(await client.stream(PARAMS, { firstByteTimeoutMs, onDelta: (text) => deltas.push(text) })), deltas }
}

test('decodes the same events wherever the text is cut', () => {
  const text = 'data:a\r\n\r\n: note\nevent: x\n\ndata:  b\rdata\rdatum: no\r\rdata: last\r'
  for (let cut = 0; cut <= text.length; cut++) {
    const decoder = new SseDecoder()
    expect([...decoder.push(text.slice(0, cut)), ...decoder.push(text.slice(cut)), ...decoder.flush()]).toEqual([
      'a',
      ' b\n',
      'last'
    ])
  }
})

describe('a stream', () => {
  test('is read through split characters and broken events, up to its end mark', async () => {
    const event = (choice: object) => `data: ${JSON.stringify({ choices: [choice] })}\n\n`
    const first = Buffer.from(event({ delta: { content: '猫' }, finish_reason: 'content_filter' }))
    const cut = first.indexOf('猫') + 1
    const late = event({ delta: { content: 'late' } })
    answers(
      eventStream([
        first.subarray(0, cut),
        first.subarray(cut),
        'data: {\n\n',
        event({ delta: { content: '!' } }),
        `data: [DONE]\n\n${late}`
      ])
    )
    expect(await stream(own())).toEqual({ content: '猫!', finishReason: 'sensitive', deltas: ['猫', '!'] })
  })

  test('may be answered whole', async () => {
    answers(completion('all of it'))
    expect((await stream(service())).deltas).toEqual(['all of it'])
  })

  test('has a limit for its first piece alone', async () => {
    server.model.answer = () =>
      events(
        (async function* () {
          yield 'slow'
          await pause(1700)
          yield 'ly'
        })()
      )
    expect((await stream(service(), 1500)).content).toBe('slowly')
    server.model.answer = silence
    await expect(stream(service(), 50)).rejects.toThrow('Pelliwick AI took too long to respond. Please try again.')
  })

  test('that is cut or refuses half-way fails and is not sent again', async () => {
    const breaking = function* () {
      yield 'half'
      throw new Error('cut')
    }
    answers(events(breaking()), eventStream(['data: {"error":{"code":"upstream_busy"}}']))
    await expect(stream(service())).rejects.toMatchObject({ kind: 'network' })
    await expect(stream(service())).rejects.toMatchObject({ kind: 'busy', status: 200 })
    expect(server.requests).toHaveLength(2)
  })
})

test('the limit and the caller both end the wait before a retry', async () => {
  server.model.answer = () => refusal(503)
  await expect(complete(service(60_000), 300)).rejects.toMatchObject({ kind: 'timeout' })
  const caller = new AbortController()
  vi.mocked(console.error).mockImplementation(() => caller.abort())
  const call = service(60_000).complete(PARAMS, { timeoutMs: 60_000, signal: caller.signal })
  await expect(call).rejects.toMatchObject({ name: 'AbortError', message: 'The request was cancelled.' })
})

test.each([
  [429, {}, 1, 'Pelliwick AI is getting too many requests. Try again shortly.'],
  [429, { code: 'upstream_busy' }, 2, 'The AI model is busy right now. Try again shortly.'],
  [502, { code: 'constructor' }, 2, 'Pelliwick AI is temporarily unavailable. Please try again in a moment.'],
  [403, { message: 'Go away.' }, 1, 'This Pelliwick AI account is disabled.'],
  [402, { message: ' Your quota is used up until May. ' }, 1, 'Your quota is used up until May.'],
  [402, { message: 'Your trial is over.' }, 1, QUOTA_USED_UP],
  [402, { message: 'Your quota is used up: 0 Tokens left' }, 1, QUOTA_USED_UP],
  [400, { code: 'bad_request', message: 'x'.repeat(301) }, 1, 'Pelliwick AI could not process this request.'],
  [418, { code: 42 }, 1, 'Pelliwick AI returned an error (42). Please try again.']
])('words the service’s %i %j', async (status, error, attempts, message) => {
  server.model.answer = () => refusal(status, error)
  await expect(complete(service())).rejects.toMatchObject({ message })
  expect(server.requests).toHaveLength(attempts)
})

describe('a provider', () => {
  test.each([
    [429, { code: 'insufficient_quota' }, /^Your 127.0.0.1:\d+ account has no credit left/],
    [429, { message: `Slow\n down ${'x'.repeat(300)}` }, /is limiting requests for your key: Slow down x{229}…$/],
    [400, { message: 'Maximum context length is 8' }, /^This is too long for the model/],
    [404, { message: 'No such Model' }, /has no model named “small”/],
    [404, {}, /did not recognize the address/],
    [400, { message: 'top_p, stream' }, /refused the request: top_p, stream$/]
  ])('that answers %i %j', async (status, error, message) => {
    server.model.answer = () => refusal(status, error)
    await expect(complete(own())).rejects.toThrow(message)
    expect(server.requests).toHaveLength(1)
  })

  test('teaches its dialect once', async () => {
    const effort = () => refusal(400, { param: 'reasoning_effort', code: 'unsupported_value' })
    answers(
      effort(),
      refusal(400, { message: 'Unknown field max_completion_tokens' }),
      refusal(400, { param: 'temperature' }),
      refusal(500),
      effort(),
      refusal(422, { param: 'response_format.type' }),
      refusal(400, { param: 'stream' })
    )
    const client = own({ provider: 'openai' })
    expect((await stream(client)).deltas).toEqual(['fine'])
    await complete(client)
    const bodies = server.model.calls.map(({ body }) => body)
    expect(bodies.map(({ reasoning_effort }) => reasoning_effort).slice(0, 6)).toEqual([
      'none',
      'low',
      'low',
      'low',
      'low',
      undefined
    ])
    expect(bodies).toHaveLength(9)
    expect(bodies.at(-1)).toEqual({ model: 'small', messages: PARAMS.messages, max_tokens: 9, stream: false })
  })

  test('whose model thinks only in streams is told not to think', async () => {
    const message = 'parameter.enable_thinking must be set to false for non-streaming calls'
    server.model.answer = ({ body }) => (body.enable_thinking === false ? 'fine' : refusal(400, { message }))
    const client = own()
    await complete(client)
    await complete(client)
    expect(server.requests).toHaveLength(3)
  })

  test('that refuses both names of the limit is believed; two calls that it refuses at once swap the name once', async () => {
    server.model.answer = ({ body }) => ('max_tokens' in body ? refusal(400, { param: 'max_tokens' }) : 'fine')
    const client = own()
    await Promise.all([complete(client), complete(client)])
    answers(refusal(400, { param: 'max_completion_tokens' }))
    await expect(complete(client)).rejects.toThrow('returned an error (HTTP 400).')
  })

  test('can’t get the key into a sentence or the log', async () => {
    const { apiKey } = server.key
    answers(refusal(500, { message: `Lost ${apiKey}` }), refusal(400, { message: `Bad ${apiKey}` }))
    const error = await complete(own()).catch((failure) => failure)
    expect(error.message).toMatch(/refused the request: Bad \[key]$/)
    // `fetch` quotes a header that it can't send.
    const unsendable = await complete(
      new ChatClient({ baseUrl: server.url, token: `${apiKey}\nx`, retryDelayMs: 0 })
    ).catch((failure) => failure)
    expect(inspect([error, unsendable, vi.mocked(console.error).mock.calls], { depth: 9 })).not.toContain(apiKey)
  })
})
