import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
import { type AiProvider, refusalOfKey, startAiProvider } from './servers/ai-provider.ts'
import { type AiServiceServer, SERVICE_PASSWORD, startAiService } from './servers/ai-service.ts'
import { deliver } from './servers/dovecot.ts'
import { digestAnswer, refusal } from './servers/model.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// One user's way through both roads to a model. Each test goes on where the one before has ended.

const dovecot = inject('dovecot')
const ME = `summaries.${process.pid}@mail.test`
const SECRETS =
  'Your password is hunter22. The card is 4111 1111 1111 1111 12/27, its PIN: ７３９１. Your code is 483920.'
const PATIENTLY = { timeout: 30_000 }

let program: Launched
let smtp: Smtp
let service: AiServiceServer
let provider: AiProvider

beforeAll(async () => {
  const { password } = dovecot
  smtp = await startSmtp({ deliverTo: dovecot, password })
  service = await startAiService()
  provider = await startAiProvider()
  service.addUser(ME)
  program = await launch({ env: service.env })
  await addMailbox(program.page, { email: ME, displayName: 'Mara', dovecot, smtp })
  await program.page.reload()
})
afterAll(async () => {
  await program.close()
  await Promise.all([smtp.stop(), service.stop(), provider.stop()])
})

const control = (name: string) => program.page.getByRole('button', { name, exact: true })
const row = (text: string) => program.page.getByTestId('mail-row').filter({ hasText: text })
const shown = (text: string) => program.page.getByText(text).first().waitFor()

async function receive(...subjects: readonly string[]): Promise<void> {
  for (const subject of subjects) {
    const headers = `From: Ann <ann@mail.test>\nTo: <${ME}>\nSubject: ${subject}\nDate: ${new Date().toUTCString()}`
    const source = `${headers}\nContent-Type: text/plain; charset=utf-8\n\nHi Mara,\n\nThe lamps have come. ${SECRETS}\n`
    deliver(dovecot, ME, source.replaceAll('\n', '\r\n'))
  }
  await control('Refresh').click()
}

test('without AI nothing is sent anywhere', async () => {
  await receive('Lamps')
  await row('Lamps').click()
  await shown('The lamps have come.')
  expect(service.model.calls).toEqual([])
})

test('an own key summarizes what waited and what comes, two at a time and the user’s first', async () => {
  const { page } = program
  const { model } = provider
  await page.evaluate((key) => pelliwick?.ai.setOwnKey(key), provider.key)
  const usual = model.answer
  model.answer = () => digestAnswer({ summary: ['Ann has the lamps.'], todos: [{ title: 'Fetch the lamps' }] })
  await page.reload()
  await row('Ann').click()
  await shown('Ann has the lamps.')
  await shown('Fetch the lamps')

  const gate = Promise.withResolvers<void>()
  model.answer = (call) => gate.promise.then(() => usual(call))
  model.calls.length = 0
  await receive('One', 'Two', 'Three', 'Four')
  await expect.poll(() => model.calls.length, PATIENTLY).toBe(2)
  await control('Regenerate').click()
  gate.resolve()
  await expect.poll(() => model.calls.length, PATIENTLY).toBe(5)
  expect(
    model.calls
      .slice(2, 4)
      .map(({ user }) => user)
      .join()
  ).toContain('Subject: Lamps')
  expect(model.mostAtOnce).toBe(2)

  await page.keyboard.press('Escape')
  await row('Summary of Four').waitFor()
})

test('a key that is refused gives one notice, and stands in no log and no file', async () => {
  const { page, desktop } = program
  const { model, key } = provider
  // The first refusal makes the queue rest, so only a request that is out by then gets another.
  const gate = Promise.withResolvers<void>()
  model.answer = () => gate.promise.then(() => refusalOfKey(key.apiKey))
  model.calls.length = 0
  await receive('Five', 'Six', 'Seven')
  await expect.poll(() => model.calls.length, PATIENTLY).toBe(2)
  gate.resolve()
  await shown('did not accept your API key')
  await expect.poll(desktop.log, PATIENTLY).toMatch(/provided: \[key].*provided: \[key]/s)
  expect(await page.getByText('did not accept your API key').count()).toBeLessThan(2)

  const files = readdirSync(desktop.userData).filter((name) => name.includes('.json'))
  const kept = files.map((name) => readFileSync(join(desktop.userData, name), 'utf8'))
  expect(files).toContain('secrets.json')
  expect([desktop.log(), ...kept].join()).not.toContain(key.apiKey)
})

test('the service takes over, and says when an answer is broken, or the quota or the session has ended', async () => {
  const { page, desktop } = program
  await page.evaluate(
    async (credentials) => {
      await pelliwick?.ai.removeOwnKey()
      await pelliwick?.ai.signIn(credentials)
    },
    { email: ME, password: SERVICE_PASSWORD }
  )
  const [token = ''] = service.sessions.keys()
  await page.reload()
  for (const subject of ['Five', 'Six', 'Seven']) await row(`Summary of ${subject}`).waitFor()

  service.model.answer = () => 'No JSON today.'
  await row('Summary of Five').click()
  await control('Regenerate').click()
  await shown('Pelliwick AI returned a response Pelliwick could not read.')
  await shown('Summary of Five')
  await page.keyboard.press('Escape')

  service.model.answer = () => refusal(402, { code: 'quota_exceeded' })
  await receive('Eight')
  await shown('You have used this month’s Pelliwick AI quota.')
  await control('View plans').click()
  await shown('Upgrade to summarize more emails')
  await control('Not now').click()

  service.sessions.clear()
  await row('Eight').click()
  await control('Summarize the email').click()
  await shown('Your Pelliwick AI session has expired.')
  expect(desktop.log()).not.toContain(token)
})

test('a provider that can’t be reached gives one notice for all mails', async () => {
  const { page, desktop } = program
  provider.model.answer = () => digestAnswer()
  await page.evaluate((key) => pelliwick?.ai.setOwnKey(key), provider.key)
  await provider.stop()
  await receive('Nine', 'Ten', 'Eleven')
  await shown('Could not reach 127.0.0.1')
  await expect.poll(() => desktop.log().match(/ai:digest failed: Could not reach/g)?.length, PATIENTLY).toBe(3)
  expect(await page.getByText('Could not reach 127.0.0.1').count()).toBeLessThan(2)
})

test('neither road has carried a secret', () => {
  for (const { requests } of [service, provider]) {
    const sent = requests.map(({ text }) => text).join()
    expect(sent).toContain('The lamps have come.')
    expect(sent).not.toMatch(/hunter22|4111|7391|７|483920/)
  }
})
