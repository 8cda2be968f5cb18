import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { type Launched, launch } from './desktop.ts'

let program: Launched
afterEach(() => program.close())

test('a draft comes back after the program is killed in the middle of a word', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'pelliwick-e2e-'))
  const nowhere = { host: 'localhost', port: 1, secure: true }
  const account = { id: 'a', email: 'me@mail.test', displayName: 'Me', provider: 'imap', username: 'me', createdAt: 1 }
  writeFileSync(
    join(userData, 'accounts.json'),
    JSON.stringify({ accounts: [{ ...account, imap: nowhere, smtp: nowhere }] })
  )
  program = await launch({ userData })
  const body = () => program.page.getByRole('textbox', { name: 'Message body' })
  await program.page.getByRole('button', { name: /^Compose/ }).click()
  await program.page.getByRole('combobox', { name: 'To' }).fill('ann@mail.test')
  await body().click()
  await program.page.keyboard.type('Dear Ann, this must not be lost. ')
  const typing = program.page.keyboard.type('And this is only half writ'.repeat(20)).catch(() => 'the page is gone')
  await expect.poll(() => body().textContent()).toContain('half')
  await program.desktop.kill()
  expect(await typing).toBe('the page is gone')

  program = await launch({ userData })
  await expect.poll(() => body().textContent()).toMatch(/^Dear Ann, this must not be lost. And/)
  expect(await program.page.getByRole('combobox', { name: 'To' }).inputValue()).toBe('ann@mail.test')
  expect(await program.page.getByText('Draft restored. Review it before sending.').isVisible()).toBe(true)
})
