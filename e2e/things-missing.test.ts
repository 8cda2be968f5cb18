import { afterEach, expect, inject, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
import { startRelay } from './servers/relay.ts'
import { startSmtp } from './servers/smtp.ts'

const dovecot = inject('dovecot')

let program: Launched
afterEach(() => program.close())

const press = (name: string) => program.page.getByRole('button', { name, exact: true }).first().click()

test('an inbox that could never be fetched is not called caught up', async ({ onTestFinished }) => {
  const { password } = dovecot
  const email = `missing.${process.pid}@mail.test`
  const line = await startRelay(dovecot.imapsPort)
  const smtp = await startSmtp({ deliverTo: dovecot, password })
  onTestFinished(async () => {
    line.stop()
    await smtp.stop()
  })
  deliver(dovecot, email, 'From: Ann <ann@mail.test>\r\nSubject: Lamps\r\n\r\nThey have come.\r\n')
  program = await launch()
  const { page } = program
  // The page has had its first look, and learns of the account only by the reload.
  await page.getByText('Add an account to get started.').waitFor()
  await addMailbox(page, { email, dovecot, smtp, imapPort: line.port })
  line.close()
  await page.reload()
  await page.getByText('Couldn’t load your mail.').waitFor()

  line.open()
  await press('Try again')
  await page.getByTestId('mail-row').filter({ hasText: 'Lamps' }).waitFor()
  await page.getByTestId('mail-list').getByText('Forums').click()
  await page.getByText('You’re all caught up.').waitFor()
})

test('without a service, AI leads to an own key and nobody is asked to sign in', async () => {
  program = await launch()
  const { page } = program
  const windowText = () => page.locator('body').innerText()
  const signIn = /sign(ed)? in|membership|quota/i

  await page.getByText('Add an account to get started.').waitFor()
  await page.getByRole('button', { name: /^Show sidebar/ }).click()
  await press('Reply drafts')
  await press('Check inbox')
  await page.getByText('Add your own key').first().waitFor()
  expect(await windowText()).not.toMatch(signIn)

  await press('Inbox')
  await page.keyboard.press('ControlOrMeta+j')
  await press('Add key')
  await page.getByRole('dialog').getByRole('button', { name: 'Add key' }).waitFor()
  expect(await windowText()).not.toMatch(signIn)
})
