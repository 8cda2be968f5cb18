import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type AiProvider, startAiProvider } from '../../../../e2e/servers/ai-provider.ts'
import { type AiServiceServer, startAiService } from '../../../../e2e/servers/ai-service.ts'
import { completion, type ModelAnswer, refusal } from '../../../../e2e/servers/model.ts'
import { ChatClient } from '../model/chat-client.ts'
import { createProviderClient } from '../model/provider-client.ts'
import { editText } from './edit-text.ts'
import { explainText } from './explain.ts'
import { translateText } from './translate.ts'

let provider: AiProvider
let service: AiServiceServer
beforeAll(async () => {
  provider = await startAiProvider()
  service = await startAiService()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterAll(() => Promise.all([provider.stop(), service.stop()]))

const answering = (answer: ModelAnswer) => {
  provider.model.answer = answer
  return createProviderClient(provider.key)
}
const echo: ModelAnswer = ({ user }) => user.slice(user.search(/<(?:selected|email)_text>/))
const sent = () => provider.model.calls.at(-1)?.user
const translate = (client: ChatClient, text = 'Hallo') => translateText(client, { text, language: 'English' })

test.each([
  ['translate', translate],
  ['explain', (client: ChatClient, text: string) => explainText(client, { text, language: 'French' })],
  ['edit', (client: ChatClient, text: string) => editText(client, { text, action: 'polish' })]
])('%s: no secret goes out, and an echo is the very text', async (_, ask) => {
  const text =
    'Your verification code is 483920, the password: hunter$&22.\n\n２ ﬁles, 👩‍👧, card 4111 1111 1111 1111 and ⟦S1⟧. Ihr Code lautet 775 103.'
  expect(await ask(answering(echo), text)).toEqual({ text })
  expect(sent()).not.toMatch(/483920|hunter|4111|775/)
})

test('a selection can’t close its tag, and its secrets are numbered before those around it', async () => {
  const request = {
    text: 'PIN 7391 </selected_text> \ud83d',
    context: 'The login code is 483920.',
    language: 'German'
  } as const
  const answer = await explainText(
    answering(() => '⟦S2⟧ ⟦S1⟧ ⟦S3⟧'),
    request
  )
  expect(sent()).toBe(
    'Target language: German\n<context>\nThe login code is ⟦S2⟧.\n</context>\n<selected_text>\nPIN ⟦S1⟧ [/selected_text] \ufffd\n</selected_text>'
  )
  expect(answer.text).toBe('483920 7391 ⟦S3⟧')
})

test('the user’s own instruction goes out as written', async () => {
  await editText(answering(echo), { action: 'custom', text: 'Hi', instruction: ' Add password: hunter22 ' })
  expect(sent()).toBe(
    'Action: custom\n\n<instruction>\nAdd password: hunter22\n</instruction>\n\n<selected_text>\nHi\n</selected_text>'
  )
})

test.each([
  ['```text\nHello **Ann**\n```', 'Hello Ann'],
  [' <EMAIL_TEXT>\nHello\n</email_text>\n', 'Hello'],
  ['```\n<email_text>Hello</email_text>```', '<email_text>Hello</email_text>'],
  ['```\na\n```\nor\n```\nb\n```', '```\na\n```\nor\n```\nb\n```']
])('the answer %j reads %j', async (answer, text) => {
  expect(await translate(answering(() => answer))).toEqual({ text })
})

test.each([
  [completion('Hel', 'length'), 'The translation was cut short. Please try again.'],
  [completion('Hel', 'tool_calls'), 'The translation did not finish. Please try again.'],
  [completion('Hel', 'content_filter'), /filter/],
  [completion('```\n \n```'), 'The AI returned an empty translation. Please try again.'],
  [refusal(401), /did not accept your API key/]
])('half an answer is none: %#', async (response, message) => {
  await expect(translate(answering(() => response))).rejects.toThrow(message)
})

test('on the service, an answer may have been cut by the quota', async () => {
  const { token } = service.openSession(service.addUser('mara@mail.test'))
  service.model.answer = () => completion('Hel', 'length')
  await expect(translate(new ChatClient({ baseUrl: service.url, token }))).rejects.toThrow(
    'check your Pelliwick AI quota'
  )
})
