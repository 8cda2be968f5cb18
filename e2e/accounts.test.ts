import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, inject, onTestFinished, test } from 'vitest'
import { type Launched, launch } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
import { namesEnvironment } from './servers/names.ts'
import { freePort } from './servers/ports.ts'
import { startSecureServer } from './servers/secure-server.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

const dovecot = inject('dovecot')

let smtp: Smtp
let program: Launched
beforeAll(async () => {
  smtp = await startSmtp({ deliverTo: dovecot, password: dovecot.password })
})
afterEach(() => program.close())
afterAll(() => smtp.stop())

/** The dialog or page on top, by what a user reads there. */
function screen(page: Page) {
  const dialog = page.getByRole('dialog').last()
  return {
    press: (name: string) => dialog.getByRole('button', { name, exact: true }).click(),
    fill: (name: string, text: string | number) => dialog.getByLabel(name, { exact: true }).fill(String(text)),
    choose: (name: string, option: string) => dialog.getByLabel(name, { exact: true }).selectOption(option),
    alert: (text: string) => dialog.getByRole('alert').filter({ hasText: text }).waitFor()
  }
}

test('someone without an account gets to their mail, changes the account and leaves nothing behind', async () => {
  const email = 'newcomer@mail.test'
  deliver(
    dovecot,
    email,
    'From: Ben <ben@mail.test>\r\nSubject: Welcome aboard\r\nMessage-ID: <1@mail.test>\r\n\r\nHello!'
  )
  program = await launch()
  const { page, desktop } = program
  const { press, fill, choose, alert } = screen(page)
  const onDisk = (name: string) => {
    const file = join(desktop.userData, name)
    return existsSync(file) ? readFileSync(file, 'utf8') : ''
  }

  await page.getByRole('button', { name: 'Add account' }).first().click()
  await press('IMAP config')
  await fill('Email address', email)
  await fill('Password', 'wrong')
  await fill('IMAP server', dovecot.host)
  await fill('IMAP port', dovecot.imapsPort)
  await choose('SMTP security', 'starttls')
  await fill('SMTP server', smtp.host)
  await fill('SMTP port', smtp.port)
  await press('Add account')
  await alert('Login failed: check the email address and app password')

  await fill('Password', dovecot.password)
  await fill('IMAP port', await freePort())
  await press('Add account')
  await alert('The mail server refused the connection. Check the server name and port.')

  // Nothing here speaks TLS before it is asked to.
  await fill('IMAP port', dovecot.imapPort)
  await press('Add account')
  await alert('A secure connection to the mail server could not be established.')
  expect(onDisk('accounts.json')).not.toContain(email)

  await fill('IMAP port', dovecot.imapsPort)
  await press('Add account')
  await page.getByText('Welcome aboard').waitFor()
  const [account] = (await page.evaluate(() => pelliwick?.accounts.list())) ?? []
  if (!account) throw new Error('There is no account.')
  expect(onDisk('secrets.json')).toContain(account.id)
  expect(onDisk('secrets.json')).not.toContain(dovecot.password)

  await page.getByRole('button', { name: 'Settings' }).click()
  await press('Add account')
  await press('Yahoo')
  await fill('Email address', 'NewComer@Mail.Test')
  await fill('Password', dovecot.password)
  await press('Add account')
  await alert('NewComer@Mail.Test is already added. Edit it in Settings → Account instead.')
  await press('Cancel')

  await press(`Edit ${email}`)
  await page.getByRole('textbox', { name: 'Account name' }).fill('Home')
  await fill('Password', 'wrong')
  await page.keyboard.press('Enter')
  await alert('Login failed: check the email address and app password')
  await page.locator('input[type="password"]:focus').waitFor()
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.type(dovecot.password)
  await page.keyboard.press('Enter')
  await page.locator('button:focus').getByText(`Home · ${email}`).waitFor()

  await press(`More options for ${email}`)
  await page.getByRole('menuitem', { name: 'Remove Account…' }).click()
  await page.getByRole('button', { name: 'Remove', exact: true }).click()
  await page.getByText(`Removed ${email}`).waitFor()
  expect(await page.evaluate(storedRows)).toEqual([])
  expect(onDisk('accounts.json')).not.toContain(email)
  expect(onDisk('secrets.json')).not.toContain(account.id)
})

test('a known provider needs no server names', async () => {
  program = await launch({
    env: namesEnvironment({
      'imap.mail.yahoo.com:993': dovecot.imapsPort,
      'smtp.mail.yahoo.com:587': smtp.port
    })
  })
  const { page } = program
  const { press, fill } = screen(page)
  await page.getByRole('button', { name: 'Add account' }).first().click()
  await press('Yahoo')
  await fill('Email address', 'ann@yahoo.test')
  await fill('Password', dovecot.password)
  await page.keyboard.press('Enter')
  await page.getByText('Added ann@yahoo.test').waitFor()
})

test('a student finds the school by its name and needs to know nothing else', async () => {
  const server = (element: string, type: string, port: number) =>
    `<${element} type="${type}"><hostname>${type}.stanford.edu</hostname><port>${port}</port>` +
    `<socketType>${port === 587 ? 'STARTTLS' : 'SSL'}</socketType><username>%EMAILADDRESS%</username>` +
    `<authentication>password-cleartext</authentication></${element}>`
  const settings =
    '<clientConfig version="1.1"><emailProvider id="stanford.edu"><domain>stanford.edu</domain><displayName>Stanford</displayName>' +
    `${server('incomingServer', 'imap', 993)}${server('outgoingServer', 'smtp', 587)}</emailProvider></clientConfig>`
  const publicSettings = await startSecureServer(() => new Response(settings))
  onTestFinished(() => publicSettings.stop())
  program = await launch({
    env: namesEnvironment({
      'autoconfig.thunderbird.net:443': publicSettings.port,
      'imap.stanford.edu:993': dovecot.imapsPort,
      'smtp.stanford.edu:587': smtp.port
    })
  })
  const { page } = program
  const { press, fill } = screen(page)
  await page.getByRole('button', { name: 'Add account' }).first().click()
  await press('School / University mail')
  await fill('Search schools', 'stanford univ')
  await page.getByRole('button', { name: 'Stanford University' }).click()
  await fill('School email address', 'ann@stanford.edu')
  await fill('Password', dovecot.password)
  await page.keyboard.press('Enter')
  await page.getByText('Added ann@stanford.edu').waitFor()
})

/** The tables of the page's database that still hold something, settings aside. Runs in the page. */
async function storedRows(): Promise<string[]> {
  const request = indexedDB.open('pelliwick')
  await new Promise((resolve) => request.addEventListener('success', resolve))
  const tables = [...request.result.objectStoreNames].filter((name) => name !== 'prefs')
  const transaction = request.result.transaction(tables)
  const counts = tables.map(async (name) => {
    const count = transaction.objectStore(name).count()
    await new Promise((resolve) => count.addEventListener('success', resolve))
    return count.result > 0 ? [name] : []
  })
  return (await Promise.all(counts)).flat()
}
