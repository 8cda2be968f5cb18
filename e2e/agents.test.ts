import type { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type AgentSetup, connectAgent } from './connect-agent.ts'
import { type Launched, launch, waitFor } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// An agent's whole way, with the protocol's own client: from the copied setup to a real mailbox.

const dovecot = inject('dovecot')
const ME = `agents.${process.pid}@mail.test`

const message = (subject: string, text: string) =>
  `From: Ann <ann@mail.test>\r\nTo: <${ME}>\r\nSubject: ${subject}\r\nDate: ${new Date().toUTCString()}\r\n\r\n${text}\r\n`

let program: Launched
let smtp: Smtp
let setup: AgentSetup

beforeAll(async () => {
  const { password } = dovecot
  smtp = await startSmtp({ password })
  deliver(dovecot, ME, message('Invoice for March', 'Please pay by Friday. The password is s3cret!x'))
  deliver(dovecot, ME, message('Your verification code', '482913 expires in ten minutes.'))
  program = await launch()
  await addMailbox(program.page, { email: ME, dovecot, smtp })
  await program.page.reload()
  await program.page.getByText('Invoice for March').first().waitFor()
  await program.desktop.clickMenu('settings')
  await button('MCP').click()
  await program.page.getByRole('checkbox', { name: 'Allow AI agents' }).click()
  setup = await copySetup()
})
afterAll(async () => {
  await program.close()
  await smtp.stop()
})

const button = (name: string) => program.page.getByRole('button', { name, exact: true })

async function copySetup(): Promise<typeof setup> {
  const { page, desktop } = program
  const before = desktop.copied.length
  await button('Cursor').click()
  await button('Copy setup').click()
  await page.getByText('Copied the setup for Cursor').first().waitFor()
  return JSON.parse(await waitFor('the setup', () => desktop.copied[before])).mcpServers.pelliwick
}

const connect = (to = setup) => connectAgent(to)

async function ask(client: Client, name: string, args = {}): Promise<string> {
  const { content } = await client.callTool({ name, arguments: args })
  return (content as { text: string }[]).map(({ text }) => text).join()
}

/** Searches stop at their first pause. */
function holdLookups(): Promise<void> {
  return program.page.evaluate(() => {
    scheduler.yield = () => {
      document.body.dataset.held = `${document.body.dataset.held ?? ''}x`
      return new Promise(() => {})
    }
  })
}
const held = (count: number) => program.page.locator(`body[data-held="${'x'.repeat(count)}"]`).waitFor()

test('an agent lists, searches and reads, sees no secret, and the user sees the agent', async () => {
  const client = await connect()
  const { tools } = await client.listTools()
  expect(tools.map(({ name }) => name)).toEqual(['list_accounts', 'search_mail', 'read_mail', 'list_todos'])
  expect(JSON.parse(await ask(client, 'list_accounts'))).toMatchObject({ mailboxes: [{ address: ME }] })
  expect(JSON.parse(await ask(client, 'list_todos'))).toEqual({ total: 0, todos: [] })

  const { emails } = JSON.parse(await ask(client, 'search_mail', { query: 'invoices' }))
  expect(JSON.parse(await ask(client, 'read_mail', { id: emails[0].id }))).toMatchObject({
    from: 'Ann <ann@mail.test>',
    text: 'Please pay by Friday. The password is [redacted password]'
  })
  expect(await ask(client, 'search_mail')).toContain('"[redacted code] expires in ten minutes."')

  const { page } = program
  await page.getByText('Test agent 1.2').waitFor()
  await page.getByText('Read “Invoice for March”').waitFor()
  expect(await page.content()).not.toContain(setup.headers.Authorization)
})

test('after a new token the old one is dead', async () => {
  const client = await connect()
  await button('New token').click()
  await program.page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click()
  const old = setup
  await expect
    .poll(() => program.page.getByLabel('Setup for Cursor').innerText())
    .not.toContain(`•${old.headers.Authorization?.slice(-4)}`)
  await expect(client.ping()).rejects.toThrow('The token is missing or wrong.')
  setup = await copySetup()
  await connect()
})

test('a fifth question and a reload get their sentences, and the new page answers', async () => {
  const client = await connect()
  await holdLookups()
  const waiting = Array.from({ length: 4 }, () => ask(client, 'search_mail'))
  await held(4)
  expect(await ask(client, 'list_accounts')).toBe('Pelliwick is busy with other requests. Try again in a moment.')
  await program.page.reload()
  expect(new Set(await Promise.all(waiting))).toEqual(new Set(['Pelliwick reloaded before it answered. Try again.']))
  expect(await ask(client, 'search_mail')).toContain('Invoice for March')
})

test('a closed window gets its sentence, and the same setup holds after the next start', async () => {
  const client = await connect()
  await holdLookups()
  const waiting = ask(client, 'search_mail')
  await held(1)
  await program.page.close()
  expect(await waiting).toBe('Pelliwick’s window closed before it answered. Open Pelliwick and try again.')
  await program.desktop.ended()

  program = await launch({ userData: program.desktop.userData })
  const again = await waitFor('the server', () => connect().catch(() => null))
  expect(await ask(again, 'search_mail')).toContain('Invoice for March')
})
