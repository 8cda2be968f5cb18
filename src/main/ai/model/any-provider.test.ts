import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type AiProvider, startAiProvider } from '../../../../e2e/servers/ai-provider.ts'
import { digestAnswer, eventStream, type ModelCall } from '../../../../e2e/servers/model.ts'
import type { DigestRequest } from '../../../bridge/ai.ts'
import { digestMail } from '../tasks/digest.ts'
import { writeDraft } from '../tasks/draft.ts'
import { editText } from '../tasks/edit-text.ts'
import { translateText } from '../tasks/translate.ts'
import { checkProvider, createProviderClient } from './provider-client.ts'

// Every provider speaks chat completions with an accent. These are known from their documentation and bug reports.

let provider: AiProvider
beforeAll(async () => {
  provider = await startAiProvider()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterAll(() => provider.stop())

const client = () => createProviderClient(provider.key, { retryDelayMs: 0 })
const MAIL: DigestRequest['mail'] = {
  id: 'mail',
  subject: 'Plans',
  from: { email: 'ann@mail.test' },
  to: [],
  date: 0,
  hasListUnsubscribe: false
}
const TEXT = 'Please pay to DE89 3704 0044 0532 0130 00 by Friday. [S7]'

async function draft(mode: 'new' | 'rewrite' = 'new') {
  let shown = ''
  const onDelta = (piece: string) => {
    shown += piece
  }
  const last = await writeDraft(
    { askedByUser: (_, work) => work(client()) },
    { requestId: 'draft', mode, currentDraft: TEXT, instruction: '', style: 'formal', language: 'auto', userName: '' },
    { signal: new AbortController().signal, onDelta }
  )
  return { shown, ...last }
}

interface Dialect {
  /** How the model's words are written down. */
  readonly content?: (words: string) => unknown
  readonly finishReason?: string | null
  readonly isDone?: boolean
  readonly fields?: object
}

function speak({ content = (words) => words, finishReason = 'stop', isDone = true, fields }: Dialect, call: ModelCall) {
  const asked = /<(?:email|selected)_text>\n(.*)\n</s.exec(call.user)?.[1] ?? 'Dear Ann'
  const words = call.body.response_format ? digestAnswer() : asked
  const answer = (choice: object) => JSON.stringify({ ...fields, choices: [choice] })
  if (!call.body.stream)
    return new Response(answer({ message: { content: content(words) }, finish_reason: finishReason }))
  const all = content(words)
  const pieces = typeof all === 'string' ? [...all] : [all]
  return eventStream([
    ...pieces.map((piece) => `data: ${answer({ delta: { content: piece }, finish_reason: null })}\n\n`),
    `data: ${answer({ delta: {}, finish_reason: finishReason })}\n\n`,
    isDone ? 'data: [DONE]\n\n' : ''
  ])
}

const DIALECTS: Readonly<Record<string, Dialect>> = {
  'the usual one': {},
  'thoughts before the answer': { content: (words) => `\n<think>\nA letter to <Ann>?\n</think>\n\n${words}` },
  'answers in parts': {
    content: (words) => [
      { type: 'thinking', thinking: [{ type: 'text', text: 'Hm.' }] },
      { type: 'text', text: words.slice(0, 9) },
      { type: 'text', text: words.slice(9) }
    ]
  },
  'ends with "eos"': { finishReason: 'eos', isDone: false },
  'ends with "end_turn"': { finishReason: 'end_turn' },
  'gives no reason for its end': { finishReason: null },
  'reports its success': { fields: { error: null, code: 0, message: 'Success' } },
  'other brackets': { content: (words) => words.replaceAll('⟦S1⟧', '[S1]').replaceAll('⟦S2⟧', '⟦ S2 ⟧') }
}

test.each(Object.keys(DIALECTS))('%s: key test, summary, translation, edit and draft', async (name) => {
  provider.model.answer = (call) => speak(DIALECTS[name] ?? {}, call)
  await checkProvider(client())
  const request = { mail: MAIL, labels: [], language: 'auto', now: 0, userName: '', userEmail: '' } as const
  expect((await digestMail(client(), request)).insight.summary).toEqual(['A summary.'])
  expect(await translateText(client(), { text: TEXT, language: 'German' })).toEqual({ text: TEXT })
  expect(await editText(client(), { text: TEXT, action: 'polish' })).toEqual({ text: TEXT })
  expect(await draft()).toEqual({ type: 'done', text: 'Dear Ann', shown: 'Dear Ann' })
})

test('thoughts without an opening tag are gone from the finished text', async () => {
  provider.model.answer = (call) => speak({ content: (words) => `A letter?</think>\n${words}` }, call)
  expect(await draft()).toMatchObject({ type: 'done', text: 'Dear Ann' })
  expect(await translateText(client(), { text: TEXT, language: 'German' })).toEqual({ text: TEXT })
})

test('a text that speaks of thoughts is no thought', async () => {
  const text = 'Write </think> at the end.\nThen go on.'
  provider.model.answer = (call) => speak({}, call)
  expect(await translateText(client(), { text, language: 'German' })).toEqual({
    text: text.replace('</think>', '[/think]')
  })
})

test.each<[string, Dialect]>([
  ['without an end', { finishReason: null, isDone: false }],
  ['with an error', { finishReason: 'error' }]
])('a stream that ends %s brings the letter back', async (_, dialect) => {
  provider.model.answer = (call) => speak(dialect, call)
  await expect(draft('rewrite')).rejects.toMatchObject({ kind: 'network' })
})

test('an edit that loses a secret fails, unless the user may have asked for that', async () => {
  provider.model.answer = () => 'Please pay by Friday.'
  await expect(editText(client(), { text: TEXT, action: 'shorter' })).rejects.toThrow('left out a number or code')
  const request = { text: TEXT, action: 'custom', instruction: 'Drop the account number' } as const
  expect(await editText(client(), request)).toEqual({ text: 'Please pay by Friday.' })
})

test.each([
  [400, { error: 'Model unloaded.' }, /refused the request: Model unloaded\.$/],
  [400, [{ error: { code: 400, message: 'API key not valid. Please pass one.' } }], /did not accept your API key/],
  [400, { code: 'invalid', error: 'Incorrect API key provided: xa***' }, /did not accept your API key/],
  [400, { object: 'error', message: 'No top_p here.', code: 400 }, /refused the request: No top_p here\.$/],
  [403, { detail: 'Not yours.' }, /refused the request: Not yours\.$/],
  [422, { detail: [{ loc: ['body', 'top_p'], msg: 'Extra', input: 'the mail' }] }, /the request: body\.top_p: Extra$/],
  [200, { error: 'Unexpected endpoint or method. (POST /chat/completions)' }, /Check the base URL/],
  [200, { message: 'Unauthorized' }, /refused the request: Unauthorized$/],
  [200, { id: 'x' }, /could not read\. Check the base URL/],
  [429, { error: { message: 'You exceeded your current quota. Please retry in 34.07s.' } }, /is limiting requests/]
])('a key is not saved after %i %j', async (status, body, message) => {
  provider.model.answer = () => Response.json(body, { status })
  await expect(checkProvider(client())).rejects.toThrow(message)
})

test('a field that is refused in words alone is left out', async () => {
  provider.model.answer = ({ body }) =>
    'response_format' in body
      ? Response.json({ error: "'response_format.type' must be 'text'" }, { status: 400 })
      : 'ok'
  await checkProvider(client())
})

test('a provider that has moved is followed on its own host alone, and never loses the request', async () => {
  const other = await startAiProvider()
  const move = (status: number, location: string) => {
    provider.model.answer = () => new Response(null, { status, headers: { Location: location } })
    return checkProvider(client())
  }
  provider.route('POST /v2/chat/completions', ({ body }) => Response.json({ choices: [{ message: body }] }))
  await move(308, '/v2/chat/completions')
  expect(provider.requests.at(-1)).toMatchObject({ token: provider.key.apiKey, body: { model: 'small' } })

  const elsewhere = `${other.url}/v1/chat/completions`
  await expect(move(301, '/v2/chat/completions')).rejects.toThrow(
    `${new URL(provider.url).host} has moved to ${provider.url}/v2/chat/completions.`
  )
  await expect(move(307, elsewhere)).rejects.toThrow(`has moved to ${elsewhere}.`)
  await expect(move(307, '/v1/chat/completions')).rejects.toThrow('has moved to')
  expect(other.requests).toEqual([])
  await other.stop()
})
