/*
 * Sends mail from end to end: messages are delivered to Dovecot, read through the back end's
 * requests, sent through a test SMTP server and inspected as that server received them. The SMTP
 * server serves the whole run, while the back end is made anew for each test. Since the list of
 * sent mail is shared, a test looks at its last entry, after awaiting its own send. The final
 * tests turn to adding an account and to what the user is told when something fails.
 */
import { afterAll, beforeAll, beforeEach, expect, inject, onTestFinished, test, vi } from 'vitest'
import { deliver } from '../../../../e2e/servers/dovecot.ts'
import { type MailBackEnd, startMailBackEnd, testAccount } from '../../../../e2e/servers/mailbox.ts'
import { freePort } from '../../../../e2e/servers/ports.ts'
import { type Smtp, startSmtp } from '../../../../e2e/servers/smtp.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { parseSource } from '../message/parse-source.ts'

const dovecot = inject('dovecot')
let smtp: Smtp
beforeAll(async () => {
  // Takes the same password as Dovecot, because an account is saved with a single one for both
  // directions.
  smtp = await startSmtp({ password: dovecot.password })
})
afterAll(() => smtp.stop())

let backEnd: MailBackEnd
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  backEnd = startMailBackEnd()
  onTestFinished(backEnd.stop)
})

function open(changes: Partial<MailAccount> = {}): MailAccount {
  const account = testAccount(dovecot, { smtp: { host: smtp.host, port: smtp.port, secure: false }, ...changes })
  backEnd.services.accounts.save(account, dovecot.password)
  return account
}

const mail = { to: [{ email: 'ann@mail.test' }], cc: [], bcc: [], subject: 'Hi', html: '', text: 'Hi' }
const file = (filename: string) => ({ filename, contentType: 'text/plain', content: Buffer.from(filename) })

test('files of another account’s mail are sent along, before the attached ones and counted with them', async () => {
  const reader = open()
  const sender = open()
  const parts = Array.from({ length: 15 }, (_, index) =>
    [`--b`, `Content-Disposition: attachment; filename=f${index}.txt`, '', `file ${index}`].join('\r\n')
  )
  const source = ['Content-Type: multipart/mixed; boundary=b', '', ...parts, '--b--', ''].join('\r\n')
  deliver(dovecot, reader.username, source)
  const { messages, uidValidity } = await backEnd.request('mail:sync', { accountId: reader.id, folder: 'INBOX' })
  const attachmentIds = (messages[0]?.attachments ?? []).map(({ id }) => id)
  const forwarded = { accountId: reader.id, folder: 'INBOX', uid: 1, uidValidity, attachmentIds }

  const send = (files: number) =>
    backEnd.request('mail:send', {
      ...{ ...mail, accountId: sender.id, forwarded },
      attachments: Array.from({ length: files }, (_, index) => file(`own${index}.txt`))
    })
  // The 15 forwarded files count towards the limit: 6 more would make 21, which is refused, while
  // 1 more makes 16 and goes out.
  await expect(send(6)).rejects.toThrow('You can attach up to 20 files to one message.')
  await send(1)
  const names = Array.from(smtp.sent.at(-1)?.source.matchAll(/filename=(\S+)/g) ?? [], ([, name]) => name)
  expect(names).toEqual([...parts.map((_, index) => `f${index}.txt`), 'own0.txt'])
})

test('a forward finds its files when their mail has been moved, and an attached mail stays a file', async () => {
  const { id: accountId, username } = open()
  const head = 'Message-ID: <moved@mail.test>\r\nContent-Type: application/pdf; name=a.pdf'
  deliver(dovecot, username, `${head}\r\nContent-Disposition: attachment\r\n\r\nplan`)
  const { messages, uidValidity } = await backEnd.request('mail:sync', { accountId, folder: 'INBOX' })
  const attachmentIds = (messages[0]?.attachments ?? []).map(({ id }) => id)
  // After the move, UID 1 no longer leads to the message in the inbox. The forward below still
  // names it, so the file has to be found by the Message-ID that goes with it.
  await backEnd.request('mail:move', { accountId, folder: 'INBOX', uids: [1], target: 'junk' })
  await backEnd.request('mail:send', {
    ...{ ...mail, accountId },
    forwarded: { accountId, folder: 'INBOX', uid: 1, uidValidity, attachmentIds, messageId: '<moved@mail.test>' },
    attachments: [{ filename: 'old.eml', contentType: 'message/rfc822', content: Buffer.from('Subject: x\r\n\r\nold') }]
  })
  // The sent mail is parsed again: had the attached message been unfolded into the text, it would
  // be missing from the files here.
  const { text, attachments } = await parseSource(Buffer.from(smtp.sent.at(-1)?.source ?? ''))
  expect([text.trim(), ...attachments.map(({ filename }) => filename)]).toEqual(['Hi', 'a.pdf', 'old.eml'])
})

test('an answer to mail without a Message-ID tells nobody where that mail lies', async () => {
  const { id: accountId, username } = open()
  deliver(dovecot, username, 'Subject: No id\r\n\r\nHi')
  const { messages } = await backEnd.request('mail:sync', { accountId, folder: 'INBOX' })
  // This id holds colons and the made-up host, so it is dropped both as `inReplyTo` and from the
  // references. The one from the sync has 32 hex digits and no colon, and remains as the only
  // reference.
  const stored = `<${accountId}:INBOX:1:1@pelliwick.invalid>`
  const references = [stored, messages[0]?.messageId ?? '']
  await backEnd.request('mail:send', { ...mail, accountId, inReplyTo: stored, references })
  expect(smtp.sent.at(-1)?.source).toMatch(/^References: <[\da-f]{32}@pelliwick\.invalid>\r$/m)
  expect(smtp.sent.at(-1)?.source).not.toContain('INBOX')
})

test('a provider that files sent mail itself gets no second copy', async () => {
  // Only the provider is changed: the mail still goes through the test servers, so an empty Sent
  // folder shows that no copy was filed.
  const { id } = open({ provider: 'outlook' })
  await backEnd.request('mail:send', { ...mail, accountId: id })
  expect((await backEnd.request('mail:sync', { accountId: id, folder: 'Sent' })).messages).toEqual([])
})

test('when neither server takes the sign-in, the incoming one’s reason is told', async () => {
  const { imap } = testAccount(dovecot)
  const add = (password: string, port: number) =>
    backEnd.request('accounts:add', {
      ...{ email: 'new@mail.test', password, provider: 'imap', imap },
      smtp: { host: 'localhost', port, secure: false }
    })
  const closed = await freePort()
  // First both servers fail, and the sign-in error of the incoming one wins. With the right
  // password only the closed port is left to blame.
  await expect(add('wrong', closed)).rejects.toThrow('Login failed: check the email address and app password')
  await expect(add(dovecot.password, closed)).rejects.toThrow(
    'Could not connect to the outgoing mail server. Check the server name and port.'
  )
  // Neither attempt may leave an account behind.
  expect(await backEnd.request('accounts:list')).toEqual([])
})

test('what isn’t meant for the user stays in the log', async () => {
  vi.spyOn(backEnd.services.accounts, 'listForPage').mockImplementation(() => {
    throw Object.assign(new Error('secret path', { cause: new Error('why') }), { code: 'EIO', password: 'x' })
  })
  await expect(backEnd.request('accounts:list')).rejects.toThrow(/^Something went wrong\. Please try again\.$/)
  // The thrown error also carries a password. The comparison allows no extra keys, so the log
  // entry must have left it out, while code and cause are kept.
  expect(console.error).toHaveBeenCalledWith('[mail] accounts:list failed:', {
    ...{ name: 'Error', message: 'secret path', code: 'EIO', stack: expect.any(String) },
    cause: { name: 'Error', message: 'why', stack: expect.any(String) }
  })
})
