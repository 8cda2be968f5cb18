import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch, waitFor } from './desktop.ts'
import { type AiProvider, startAiProvider } from './servers/ai-provider.ts'
import { deliver } from './servers/dovecot.ts'
import { digestAnswer } from './servers/model.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// What stays with a mail that is filed away, on a server that gives it a new number with each move. Each test goes on
// where the one before has ended.

const dovecot = inject('dovecot')
const ME = `moved.${process.pid}@mail.test`
const PATIENTLY = { timeout: 40_000 }
const SUBJECTS = Array.from({ length: 20 }, (_, index) => `Order ${index + 10}`)

let program: Launched
let smtp: Smtp
let provider: AiProvider

beforeAll(async () => {
  const { password } = dovecot
  smtp = await startSmtp({ deliverTo: dovecot, password })
  provider = await startAiProvider()
  provider.model.answer = ({ user, body }) => {
    if (body.stream) return 'It is an order [m1].'
    const subject = /^Subject: (.*)/m.exec(user)?.[1]
    return digestAnswer({ summary: [`${subject} has left.`], todos: [{ title: `Pay ${subject}` }] })
  }
  for (const subject of SUBJECTS) receive(subject)
  program = await launch()
  await program.page.evaluate((key) => pelliwick?.ai.setOwnKey(key), provider.key)
  await addMailbox(program.page, { email: ME, displayName: 'Mara', dovecot, smtp })
  await program.page.reload()
  await waitFor('all summaries', () => summarized().length === SUBJECTS.length, 50_000)
})
afterAll(async () => {
  await program.close()
  await Promise.all([smtp.stop(), provider.stop()])
})

const control = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true }).first()
const rows = () => program.page.getByTestId('mail-row')
const row = (text: string) => rows().filter({ hasText: text })
const schedules = () => program.page.getByRole('region', { name: 'Schedules' })
const assistant = () => program.page.getByRole('region', { name: 'Pelliwick AI' })
const opened = (subject: string) => program.page.getByRole('heading', { name: subject, exact: true }).waitFor()
const summarized = () =>
  provider.model.calls.flatMap(({ user, body }) => (body.stream ? [] : (/^Subject: (.*)/m.exec(user)?.[1] ?? [])))

function receive(subject: string): void {
  const headers = `From: Ann <ann@mail.test>\nTo: <${ME}>\nSubject: ${subject}\nDate: ${new Date().toUTCString()}`
  deliver(dovecot, ME, `${headers}\n\nIt comes soon.\n`.replaceAll('\n', '\r\n'))
}

test('an inbox that is filed away keeps its figures, and what points at its mail still finds it', async () => {
  await row('Order 10').click()
  await control('Ignore').click()
  await schedules().waitFor({ state: 'detached' })
  await row('Order 11').click()
  await control('Add to schedule').click()
  await row('Order 12').click()
  await control(/^Ask Pelliwick AI/).click()
  await assistant().getByRole('textbox').fill('What is this?')
  await program.page.keyboard.press('Enter')
  await assistant().getByTitle('Order 12 · Ann').last().waitFor()

  await control('Dashboard').click()
  await control(/^20 AI summarized 100%/).waitFor()
  await control(/^Open Inbox/).click()
  await rows()
    .first()
    .click({ modifiers: ['ControlOrMeta'] })
  await program.page.keyboard.press('ControlOrMeta+a')
  await program.page.keyboard.press('e')
  await rows().first().waitFor({ state: 'detached' })

  // The mail is still on its way; the reader shows it once it is there.
  await control('Dashboard').click()
  await control(/^20 AI summarized 100%/).waitFor()
  await control(/^Ask Pelliwick AI/).click()
  await assistant().getByTitle('Order 12 · Ann').last().click()
  await opened('Order 12')
  await program.page.keyboard.press('Escape')
  await control(/AI schedules/).click()
  await program.page.getByText('Pay Order 11').click()
  await opened('Order 11')
  await program.page.keyboard.press('Escape')
  await control('Dashboard').click()
  await control(/^18 AI-suggested schedules/).click()
  await control('Add to schedule').waitFor()
})

test('half of it comes back, and the model is asked for nothing but new mail', async () => {
  await control(/^Show sidebar/).click()
  await control('Archive').click()
  await rows()
    .first()
    .click({ modifiers: ['ControlOrMeta'] })
  await rows()
    .nth(9)
    .click({ modifiers: ['Shift'] })
  await control(/^Move to…/).click()
  await program.page.getByRole('menuitem', { name: 'Inbox' }).click()
  await control('Inbox').click()
  await expect.poll(() => rows().count(), PATIENTLY).toBe(10)
  receive('Order 30')
  await control('Refresh').click()
  await row('Order 30').waitFor()
  await expect.poll(summarized, PATIENTLY).toContain('Order 30')
  expect(summarized().sort()).toEqual([...SUBJECTS, 'Order 30'])
  await row('Order 10').click()
  await program.page.getByText('Order 10 has left.').waitFor()
  expect(await schedules().count()).toBe(0)
})
