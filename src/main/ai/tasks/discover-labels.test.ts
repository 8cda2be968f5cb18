/*
 * Runs `discoverLabels` against a local provider whose model gives whatever answer a test sets.
 * The tests cover which proposed labels survive, what of a mail reaches the model, and which
 * answers are refused outright. One provider serves the whole file, so its list of calls grows
 * from test to test.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type AiProvider, startAiProvider } from '../../../../e2e/servers/ai-provider.ts'
import { completion } from '../../../../e2e/servers/model.ts'
import type { DiscoverLabelsRequest } from '../../../bridge/ai.ts'
import { createProviderClient } from '../model/provider-client.ts'
import { discoverLabels } from './discover-labels.ts'

let provider: AiProvider
beforeAll(async () => {
  provider = await startAiProvider()
})
afterAll(() => provider.stop())

const mail = (id: string) => ({ id, subject: 'Plans', from: { email: 'ann@mail.test' }, text: 'Hello' })
/**
 * The padded description shows that the result is trimmed. `messages` are mail numbers counted
 * from 1, not ids.
 */
const label = (name: string, ...messages: number[]) => ({ name, description: ' About it ', messages })

function discover(answer: readonly object[] | Response, mails: DiscoverLabelsRequest['mails'] = [...'abcd'].map(mail)) {
  // An array is wrapped as the model's JSON, while a ready `Response` passes as it is, for prose
  // and cut answers.
  provider.model.answer = () => (answer instanceof Response ? answer : JSON.stringify({ labels: answer }))
  return discoverLabels(createProviderClient(provider.key), { mails, language: 'auto' })
}

test('keeps the labels that the sample backs, numbered without gaps, two for a mail at most', async () => {
  // With mails a to d, "travel" falls to the name already taken, "Twice the same" counts c once,
  // and "Beyond" has only d, as there is no mail 9. "Full" comes when a and b hold two labels
  // each, so only c is left to back it. "Home" loses a but keeps c and d. The three that stay are
  // numbered 1 to 3.
  const { labels, assignments } = await discover([
    label(' Travel ', 2, 1),
    label('travel', 3, 4),
    label('Twice the same', 3, 3),
    label('Beyond', 4, 9),
    label('Money', 1, 2),
    label('Full', 1, 2, 3),
    label('Home', 1, 3, 4)
  ])
  expect(labels).toEqual([
    { id: 'discovered-1', name: 'Travel', description: 'About it', color: 'blue' },
    { id: 'discovered-2', name: 'Money', description: 'About it', color: 'green' },
    { id: 'discovered-3', name: 'Home', description: 'About it', color: 'orange' }
  ])
  expect(assignments).toEqual([
    { mailId: 'b', labels: ['discovered-1', 'discovered-2'] },
    { mailId: 'a', labels: ['discovered-1', 'discovered-2'] },
    { mailId: 'c', labels: ['discovered-3'] },
    { mailId: 'd', labels: ['discovered-3'] }
  ])
})

test('one mail backs a label where it is the whole sample, and shows the model no secret and no half emoji', async () => {
  const half = '😀'.slice(0, 1)
  // The code is in full-width digits and the card number is split by a zero-width space, so a
  // search for plain digits alone would miss both.
  const only = {
    id: 'a',
    subject: 'Your verification code',
    from: { name: `Ann ${half}`, email: 'ann@mail.test' },
    text: `４８３９２０\nCard 4111 11\u200b11 1111 1111 ${half}`
  }
  expect((await discover([label('Codes', 1)], [only])).labels).toHaveLength(1)
  // The last call is this test's own; earlier ones may still be in the list.
  const sent = provider.model.calls.at(-1)?.user ?? ''
  expect(JSON.parse(sent)).toMatchObject({
    language: 'auto',
    emails: [{ number: 1, from: { email: 'ann@mail.test' } }]
  })
  expect(sent).not.toMatch(/483920|４|4111|\\ud83d/)
})

// A mail number 0 breaks the schema and voids the whole answer, unlike the 9 above, which is only
// dropped. Eight labels are one more than there are colours.
test.each([
  ['eight labels', [...'12345678'].map((name) => label(name, 1, 2)), 'could not read'],
  ['a blank name', [label(' ', 1, 2)], 'could not read'],
  ['a mail number 0', [label('Travel', 0, 1)], 'could not read'],
  ['prose', completion('Here you are.'), 'could not read'],
  ['an answer that was cut', completion('{"labels":[]}', 'length'), 'cut the list of labels short']
])('refuses %s', async (_, answer, sentence) => {
  await expect(discover(answer)).rejects.toThrow(sentence)
})
