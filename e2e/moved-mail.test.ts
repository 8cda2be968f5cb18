import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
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
    if (!body.response_format) return 'Thank you.'
    const subject = /^Subject: (.*)/m.exec(user)?.[1]
    return digestAnswer({ summary: [`${subject} has left.`], todos: [{ title: `Pay ${subject}` }] })
  }
  for (const subject of SUBJECTS) {
    const headers = `From: Ann <ann@mail.test>\nTo: <${ME}>\nSubject: ${subject}\nDate: ${new Date().toUTCString()}`
    deliver(dovecot, ME, `${headers}\nMessage-ID: <${subject.slice(6)}@shop.test>\n\nIt comes soon.\n`.replaceAll('\n', '\r\n'))
  }
  program = await launch()
  await program.page.evaluate((key) => pelliwick?.ai.setOwnKey(key), provider.key)
  await addMailbox(program.page, { email: ME, displayName: 'Mara', dovecot, smtp })
  await program.page.reload()
  await expect.poll(() => program.page.getByText('has left.').count(), PATIENTLY).toBe(20)
})
afterAll(async () => {
  await program.close()
  await Promise.all([smtp.stop(), provider.stop()])
})

const control = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true })
const rows = () => program.page.getByTestId('mail-row')
const row = (text: string) => rows().filter({ hasText: text })
const press = (key: string) => program.page.keyboard.press(key)
const schedules = () => program.page.getByRole('region', { name: 'Schedules' })

test('x', async () => {
  await row('Order 10').click()
  await schedules().waitFor()
  await program.page.screenshot({ path: '/tmp/follow/1.png' })
  console.log(await program.page.locator('nav, aside').first().innerText())
})
