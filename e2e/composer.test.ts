import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { simpleParser } from 'mailparser'
import { afterEach, expect, inject, onTestFinished, test } from 'vitest'
import { addMailbox } from './add-mailbox.ts'
import { type Launched, launch } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
import { startSmtp } from './servers/smtp.ts'

let program: Launched
afterEach(() => program.close())

const control = (name: string) => program.page.getByRole('button', { name, exact: true })
const to = () => program.page.getByRole('combobox', { name: 'To' })
const body = () => program.page.getByRole('textbox', { name: 'Message body' })

test('a draft comes back after the program is killed in the middle of a word', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'pelliwick-e2e-'))
  const nowhere = { host: 'localhost', port: 1, secure: true }
  const account = { id: 'a', email: 'me@mail.test', displayName: 'Me', provider: 'imap', username: 'me', createdAt: 1 }
  writeFileSync(
    join(userData, 'accounts.json'),
    JSON.stringify({ accounts: [{ ...account, imap: nowhere, smtp: nowhere }] })
  )
  program = await launch({ userData })
  await program.page.getByRole('button', { name: /^Compose/ }).click()
  await to().fill('ann@mail.test')
  await body().click()
  await program.page.keyboard.type('Dear Ann, this must not be lost. ')
  const typing = program.page.keyboard.type('And this is only half writ'.repeat(20)).catch(() => 'the page is gone')
  await expect.poll(() => body().textContent()).toContain('half')
  await program.desktop.kill()
  expect(await typing).toBe('the page is gone')

  program = await launch({ userData })
  await expect.poll(() => body().textContent()).toMatch(/^Dear Ann, this must not be lost. And/)
  expect(await control('ann@mail.test').isVisible()).toBe(true)
  expect(await program.page.getByText('Draft restored. Review it before sending.').isVisible()).toBe(true)
})

test('a forward carries the files, and an answer threads and reads well elsewhere', async () => {
  const dovecot = inject('dovecot')
  const { password } = dovecot
  const [me, ann, bob] = ['me', 'ann', 'bob'].map((name) => `${name}.${process.pid}@mail.test`) as [
    string,
    string,
    string
  ]
  const smtp = await startSmtp({ deliverTo: dovecot, password, refuse: [bob] })
  onTestFinished(smtp.stop)
  deliver(dovecot, me, invitationWithMenu(ann, me))

  program = await launch()
  const { page } = program
  await addMailbox(page, { email: me, displayName: 'Me', dovecot, smtp })
  await page.reload()
  await page.getByText('Lunch on Friday?').first().click()
  await page.keyboard.press('f')
  await to().pressSequentially('le')
  await page.getByRole('option').waitFor()
  await to().dblclick({ position: { x: 8, y: 18 } })
  await page.keyboard.type(`${ann}, ${bob}`)
  await page.getByTitle('menu.pdf', { exact: true }).waitFor()
  await control('Send').click()
  await page.getByText(`Not delivered to ${bob}: the mail server refused them.`).waitFor()
  const forward = await simpleParser(smtp.sent[0]?.source ?? '')
  expect(forward.subject).toBe('Fwd: Lunch on Friday?')
  expect(forward.attachments.map(({ filename, content }) => [filename, content.toString()])).toEqual([
    ['menu.pdf', 'Soup']
  ])

  await page.keyboard.press('r')
  await expect.poll(() => body().isVisible()).toBe(true)
  await expect.poll(() => body().evaluate((element) => element === document.activeElement)).toBe(true)
  await page.keyboard.type('With pleasure.\nI bring:\n- bread\ncheese')
  await page.keyboard.press('Control+Enter')
  await page.getByText('Reply sent to Ann').waitFor()

  const reply = await simpleParser(smtp.sent[1]?.source ?? '')
  expect(reply).toMatchObject({
    subject: 'Re: Lunch on Friday?',
    inReplyTo: '<lunch@mail.test>',
    references: ['<plans@mail.test>', '<lunch@mail.test>']
  })
  expect(reply.text).toMatch(
    /^With pleasure\.\n\nI bring:\n\n- bread\n- cheese\n\nOn .+, Ann Lee <ann.+> wrote:\n> Shall we\?\n> \n> Ann\n*$/
  )
  expect(reply.html).toMatch(/<ul><li>bread<\/li>.+<br><div>On .+ wrote:<\/div><blockquote .+>Shall we\?<br>/)

  const sent = join(dovecot.folder, 'mail', me, '.Sent')
  await expect.poll(() => ['new', 'cur'].flatMap((part) => readdirSync(join(sent, part)))).toHaveLength(2)
})

function invitationWithMenu(from: string, to: string): string {
  return [
    `From: Ann Lee <${from}>`,
    `To: <${to}>`,
    'Subject: Lunch on Friday?',
    `Date: ${new Date().toUTCString()}`,
    'Message-ID: <lunch@mail.test>',
    'References: <plans@mail.test>',
    'MIME-Version: 1.0',
    'Content-Type: multipart/mixed; boundary=part',
    '',
    '--part',
    'Content-Type: text/plain; charset=utf-8',
    '',
    'Shall we?',
    '',
    'Ann',
    '--part',
    'Content-Type: application/pdf; name=menu.pdf',
    'Content-Disposition: attachment; filename=menu.pdf',
    '',
    'Soup',
    '--part--',
    ''
  ].join('\r\n')
}
