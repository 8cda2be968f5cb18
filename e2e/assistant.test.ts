import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { type Launched, launch } from './desktop.ts'
import { type AiServiceServer, SERVICE_PASSWORD, startAiService } from './servers/ai-service.ts'
import { deliver } from './servers/dovecot.ts'
import { digestAnswer, events, type ModelAnswer, silence } from './servers/model.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// One user's chat with the assistant. Each test goes on where the one before has ended.

const dovecot = inject('dovecot')
const ME = `assistant.${process.pid}@mail.test`

let program: Launched
let smtp: Smtp
let service: AiServiceServer

beforeAll(async () => {
  const { password } = dovecot
  smtp = await startSmtp({ password })
  service = await startAiService()
  service.addUser(ME)
  receive('Ann Lee <ann@mail.test>', 'The lease', 'The rent is 900 a month. Your password is hunter22.', 1)
  receive('Bo Ek <bo@mail.test>', 'Lease of the garage', 'The garage is free from May.', 2)
  program = await launch({ env: service.env })
  const account = {
    email: ME,
    displayName: 'Mara',
    password,
    provider: 'imap' as const,
    imap: { host: dovecot.host, port: dovecot.imapsPort, secure: true },
    smtp: { host: smtp.host, port: smtp.port, secure: false }
  }
  await program.page.evaluate((input) => pelliwick?.accounts.add(input), account)
  await program.page.evaluate((login) => pelliwick?.ai.signIn(login), { email: ME, password: SERVICE_PASSWORD })
  await program.page.reload()
  await program.page.getByText('Lease of the garage').first().waitFor()
})
afterAll(async () => {
  await program.close()
  await Promise.all([smtp.stop(), service.stop()])
})

const panel = () => program.page.getByRole('region', { name: 'Pelliwick AI' })
const control = (name: string) => program.page.getByRole('button', { name, exact: true })
const shown = (text: string) => panel().getByText(text).first().waitFor()
const call = (name: string, args: object) => `<tool_call>${JSON.stringify({ name, arguments: args })}</tool_call>`
const chatCalls = () => service.model.calls.filter(({ body }) => body.stream)

function receive(from: string, subject: string, text: string, hoursAgo: number): void {
  const date = new Date(Date.now() - hoursAgo * 3_600_000).toUTCString()
  deliver(dovecot, ME, [`From: ${from}`, `To: ${ME}`, `Subject: ${subject}`, `Date: ${date}`, '', text].join('\r\n'))
}

/** The model's next answers in the chat; summaries go on beside it. */
function script(...answers: (string | ModelAnswer)[]): void {
  service.model.calls.length = 0
  service.model.answer = (request) => {
    const next = request.body.stream ? (answers.shift() ?? '') : digestAnswer()
    return typeof next === 'string' ? next : next(request)
  }
}

async function ask(question: string): Promise<void> {
  await panel().getByRole('textbox').fill(question)
  await panel().getByRole('textbox').press('Enter')
}

test('it searches and reads, shows what it did, and its proof opens the mail', async () => {
  script(call('search_mail', { query: 'lease' }), call('read_mail', { ref: 'm1' }), 'The rent is **900** [m1].')
  await program.page.keyboard.press('ControlOrMeta+j')
  await shown('Ask Pelliwick AI about your email')
  await ask('What is my rent?')
  await shown('Read “The lease”')
  await control('Searched mail for “lease” · 2 results').click()
  await shown('Lease of the garage')
  await control('Copy').waitFor()
  expect(chatCalls()[1]?.user).toMatch(/\[m1] \d{4}-\d\d-\d\d \d\d:\d\d \w{3} · From: Ann Lee <ann@mail.test>/)
  expect(chatCalls()[2]?.user).toContain('The rent is 900 a month.')
  expect(JSON.stringify(service.model.calls)).not.toContain('hunter22')

  await panel().getByTitle('The lease · Ann Lee').click()
  await program.page.frameLocator('[title="Message body"]').getByText('The rent is 900').waitFor()
  await program.page.getByRole('button', { name: /^Ask Pelliwick AI/ }).click()
  await shown('What is my rent?')
})

test('a question gets four lookups, and an answer can’t call home', async () => {
  const requests: string[] = []
  program.page.on('request', (request) => requests.push(request.url()))
  const search = call('search_mail', { query: 'nothing' })
  const leak = '![](https://evil.test/900) <img src="https://evil.test/900"> [More](https://evil.test/900)'
  script(search, search, search, search, `${leak}${search}`)
  await ask('Look harder')
  await expect.poll(() => control('Copy').count()).toBe(2)
  expect(await panel().getByText('· no results').count()).toBe(4)
  expect(chatCalls()).toHaveLength(5)
  expect(await panel().locator('a, img').count()).toBe(0)
  expect(requests.filter((url) => url.includes('evil.test'))).toEqual([])
})

test('a stop ends the request, and a cut line can be tried again', async () => {
  script(
    (request) =>
      events(
        (async function* () {
          yield 'So far '
          await silence(request)
        })()
      ),
    () =>
      events(
        (function* () {
          yield 'Half'
          throw new Error('The line is cut.')
        })()
      ),
    'All of it.'
  )
  await ask('Tell me more')
  await shown('So far')
  await control('Stop').click()
  await shown('Stopped')
  await expect.poll(() => chatCalls()[0]?.signal.aborted).toBe(true)

  await ask('Go on')
  await shown('Half')
  await control('Try again').click()
  await shown('All of it.')
  expect(await panel().getByText('Half').count()).toBe(0)
})

test('words selected in a popover are explained beside it, and it stays open', async () => {
  const { page } = program
  const search = page.getByRole('textbox', { name: 'Search emails to add' })
  service.model.answer = () => 'A contract.'
  await control('Attach an email').click()
  await search.pressSequentially('lease')
  await search.press('Shift+Home')
  await control('Explain').click()
  // Only what can be seen can be clicked.
  await page.getByRole('heading', { name: 'Explanation' }).click({ position: { x: 1, y: 1 } })
  await page.keyboard.press('Escape')
  await search.press('Escape')
  await search.waitFor({ state: 'detached' })
})

test('the chat is there after a kill, and its draft opens with the right people', async () => {
  const { userData } = program.desktop
  await control('Conversations').click()
  await program.page.getByRole('dialog').getByText('All of it.').waitFor()
  await program.desktop.kill()
  program = await launch({ userData, env: service.env })
  const { page } = program
  await page.getByRole('button', { name: /^Ask Pelliwick AI/ }).click()
  await control('Conversations').click()
  await page.getByRole('button', { name: /^What is my rent\?/ }).click()
  await shown('All of it.')

  await control('Attach an email').click()
  await page.getByRole('textbox', { name: 'Search emails to add' }).fill('garage')
  await page.getByRole('dialog').getByText('Lease of the garage').click()
  await control('Remove this email').waitFor()
  const headers = 'To: Bo Ek <bo@mail.test>\nCc: made.up@mail.test\nSubject: Re: Garage\nIn reply to: m2'
  script(`Here you are.\n<draft>\n${headers}\n\nHi Bo,\n\nI will take it.\n\nMara\n</draft>`)
  await ask('Say yes')
  await shown('Not in the emails Pelliwick AI read: made.up@mail.test.')
  await control('Open in Compose').click()
  await expect.poll(() => page.getByRole('textbox', { name: 'Message body' }).innerText()).toContain('I will take it.')
  expect(await control('Bo Ek <bo@mail.test>').isVisible()).toBe(true)
  expect(await control('made.up@mail.test').isVisible()).toBe(true)

  await page.keyboard.press('ControlOrMeta+j')
  await panel().getByRole('textbox').press('Escape')
  await page.getByRole('textbox', { name: 'Message body' }).waitFor()
})
