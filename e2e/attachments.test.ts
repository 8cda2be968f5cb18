import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, inject, test } from 'vitest'
import type { AttachmentResult } from '../src/bridge/mail.ts'
import { type Launched, launch } from './desktop.ts'
import { deliver } from './servers/dovecot.ts'
import { type Smtp, startSmtp } from './servers/smtp.ts'

// An attachment's whole way: from the server through the page's request to the system's own programs.

const MESSAGE = `From: Ada <ada@mail.test>
To: Robin <attachments@mail.test>
Subject: The report
Date: Fri, 02 Jan 2026 10:00:00 +0000
Message-ID: <report@mail.test>
MIME-Version: 1.0
Content-Type: multipart/mixed; boundary=part

--part
Content-Type: text/plain

Here it is.
--part
Content-Type: application/pdf; name="../Report.pdf"
Content-Disposition: attachment; filename="../Report.pdf"

pages
--part
Content-Type: application/octet-stream
Content-Disposition: attachment; filename="setup.exe"

code
--part--
`.replaceAll('\n', '\r\n')

let program: Launched
let smtp: Smtp
beforeAll(async () => {
  const dovecot = inject('dovecot')
  deliver(dovecot, 'attachments', MESSAGE)
  smtp = await startSmtp({ password: dovecot.password })
  program = await launch()
  await program.page.evaluate(
    async ({ password, imapPort, smtpPort }) => {
      await pelliwick?.accounts.add({
        email: 'attachments@mail.test',
        username: 'attachments',
        password,
        provider: 'imap',
        imap: { host: 'localhost', port: imapPort, secure: true },
        smtp: { host: 'localhost', port: smtpPort, secure: false }
      })
    },
    { password: dovecot.password, imapPort: dovecot.imapsPort, smtpPort: smtp.port }
  )
})
afterAll(async () => {
  await program.close()
  await smtp.stop()
})

function open(filename: string, action: 'preview' | 'save'): Promise<AttachmentResult | undefined> {
  return program.page.evaluate(
    async ([name, what]) => {
      const [account] = (await pelliwick?.accounts.list()) ?? []
      const request = { accountId: account?.id ?? '', folder: 'INBOX' }
      const mail = (await pelliwick?.mail.sync(request))?.messages[0]
      const attachment = mail?.attachments.find((each) => each.filename.endsWith(name))
      if (!mail || !attachment) throw new Error(`There is no ${name}.`)
      const { uid, uidValidity } = mail
      return pelliwick?.mail.openAttachment({ ...request, uid, uidValidity, attachmentId: attachment.id, action: what })
    },
    [filename, action] as const
  )
}

test('a document opens in the system’s program, as a copy', async () => {
  expect(await open('Report.pdf', 'preview')).toEqual({ status: 'previewed' })
  const [path = ''] = program.desktop.opened
  expect(path).toMatch(/Pelliwick Attachments.*Report\.pdf$/)
  expect(readFileSync(path, 'utf8')).toBe('pages')
})

test('a program does not', async () => {
  await expect(open('setup.exe', 'preview')).rejects.toThrow('This type of file can’t be previewed. Save it instead.')
  expect(program.desktop.opened).toHaveLength(1)
})

test('a file is saved where the user says, or not at all', async () => {
  expect(await open('setup.exe', 'save')).toEqual({ status: 'cancelled' })
  expect(program.desktop.proposed.at(-1)).toMatch(/Downloads.setup\.exe$/)
  const path = join(program.desktop.userData, 'kept.exe')
  await program.desktop.saveTo(path)
  expect(await open('setup.exe', 'save')).toEqual({ status: 'saved', savedAs: 'kept.exe' })
  expect(readFileSync(path, 'utf8')).toBe('code')
})
