/*
 * Runs the mail back end against local IMAP and SMTP servers and checks what becomes of the copy
 * of a sent message: whether it waits on the disk, reaches Sent, or is refused. `setUp` makes the
 * account and the folder of waiting copies once, and each `start` makes a new back end on top of
 * them. A second `start` therefore stands for a restart that knows only what the disk has kept.
 */
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, inject, onTestFinished, test, vi } from 'vitest'
import { type Dovecot, deliver, startDovecot } from '../../../../e2e/servers/dovecot.ts'
import { startMailBackEnd, testAccount } from '../../../../e2e/servers/mailbox.ts'
import { startRelay } from '../../../../e2e/servers/relay.ts'
import { startSmtp } from '../../../../e2e/servers/smtp.ts'

const dovecot = inject('dovecot')
// Copies that can't be filed are reported with `console.warn`, which these tests provoke on
// purpose.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))

/** An account whose incoming server is behind `port`, in a program that can be started again. */
async function setUp(port: number, server: Dovecot = dovecot) {
  const smtp = await startSmtp({ password: server.password })
  const folder = mkdtempSync(join(tmpdir(), 'pelliwick-copies-'))
  onTestFinished(() => smtp.stop().then(() => rmSync(folder, { recursive: true })))
  const account = testAccount(server, {
    imap: { host: 'localhost', port, secure: true },
    smtp: { host: smtp.host, port: smtp.port, secure: false }
  })
  // One spy for all starts, so that its count spans restarts.
  const onRefused = vi.fn()
  const start = () => {
    const { services, request, stop } = startMailBackEnd({ sentCopies: { folder, onRefused } })
    onTestFinished(stop)
    services.accounts.save(account, server.password)
    const mail = { accountId: account.id, to: [{ email: 'ann@mail.test' }], cc: [], bcc: [], subject: 'Hi', html: '' }
    return {
      request,
      send: () => request('mail:send', { ...mail, text: 'Hi' }),
      async inSent() {
        // The first request connects; what waits is filed behind it.
        await request('mail:list-folders', account.id)
        return (await request('mail:sync', { accountId: account.id, folder: 'Sent' })).messages.length
      }
    }
  }
  // Searches subfolders, as each account has its own, and leaves out the `.refused` markers and
  // unfinished `.tmp` files.
  const waiting = () =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((name) => name.endsWith('.eml'))
      .map((name) => join(folder, name))
  return { account, smtp, start, waiting, onRefused }
}

test('sending doesn’t wait for a silent server, and the copy waits privately until its account goes', async () => {
  // Accepts connections but never says a word, so the TLS handshake can't finish.
  const silent = createServer((socket) => socket.unref())
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void silent.close())
  const { account, start, waiting } = await setUp((silent.address() as AddressInfo).port)
  const program = start()
  await program.send()
  // The mask drops the file type bits and leaves the permissions: read and write for the owner
  // alone.
  expect(waiting().map((path) => statSync(path).mode & 0o777)).toEqual([0o600])
  // Not awaited: the next line runs at once, so the copies must be gone before the request first
  // waits for anything.
  void program.request('accounts:remove', account.id)
  expect(waiting()).toEqual([])
})

test.each([
  ['never arrived', false],
  ['arrived unnoticed', true]
])('a copy that %s stands in Sent once after a restart', async (_, arrived) => {
  const relay = await startRelay(dovecot.imapsPort)
  onTestFinished(relay.stop)
  const { account, smtp, start, waiting, onRefused } = await setUp(relay.port)
  // Cuts off the incoming server only. SMTP doesn't pass through the relay, so sending still
  // works.
  relay.close()
  const first = start()
  await first.send()
  await expect(first.inSent()).rejects.toThrow()
  // Puts the same message into Sent directly, as if the append had succeeded and its answer had
  // been lost. The restart must then find it there and not add a second.
  if (arrived) deliver(dovecot, account.username, smtp.sent[0]?.source ?? '', { mailbox: 'Sent' })

  relay.open()
  expect(await start().inSent()).toBe(1)
  expect(waiting()).toEqual([])
  expect(onRefused).not.toHaveBeenCalled()
})

test('a refused copy is told once and filed when there is room', async () => {
  const small = await startDovecot({
    quota: { messages: 1 }
  })
  onTestFinished(small.stop)
  const { account, start, waiting, onRefused } = await setUp(small.imapsPort, small)
  // Uses up the quota of one message, so the server has to refuse the copy.
  deliver(small, account.username, 'Subject: old\r\n\r\nold', { mailbox: 'Trash' })
  const first = start()
  await first.request('mail:sync', { accountId: account.id, folder: 'Trash' })
  await first.send()
  expect(await first.inSent()).toBe(0)
  // The new back end tries again and is refused again, but the marker file beside the copy keeps
  // `onRefused` from a second call.
  expect(await start().inSent()).toBe(0)
  expect(onRefused).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('Quota exceeded'))

  // Deleting the stored mail frees the quota, so the next start can file the copy.
  rmSync(join(small.folder, 'mail', account.username), { recursive: true })
  expect(await start().inSent()).toBe(1)
  expect(waiting()).toEqual([])
})
