/*
 * Exercises the IMAP service against a Dovecot server that the test run provides, mostly through a
 * relay that counts connections and received bytes and can cut the line. Each test gets its own
 * back end and relay, saves an account, delivers mail straight to the server and then checks what
 * the service answers and how many connections that took. Expected uids count from 1, so they rely
 * on a mailbox that starts out empty.
 */
import { type AddressInfo, createServer } from 'node:net'
import { ImapFlow } from 'imapflow'
import { afterEach, beforeEach, expect, inject, onTestFinished, test, vi } from 'vitest'
import { deliver, startDovecot } from '../../../../e2e/servers/dovecot.ts'
import { type MailBackEnd, startMailBackEnd, testAccount } from '../../../../e2e/servers/mailbox.ts'
import { freePort } from '../../../../e2e/servers/ports.ts'
import { type Relay, startRelay } from '../../../../e2e/servers/relay.ts'
import type { Endpoint } from '../../../shared/providers.ts'
import type { ArrivalMark } from './arrivals.ts'

const dovecot = inject('dovecot')
const KILOBYTE = 1024

let backEnd: MailBackEnd
let relay: Relay
beforeEach(async () => {
  // Keeps the output quiet, and lets the test with the oversized message check what was warned
  // about.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  backEnd = startMailBackEnd()
  relay = await startRelay(dovecot.imapsPort)
})
afterEach(async () => {
  await backEnd.stop()
  relay.stop()
  // Comes last, so that warnings during the shutdown are still swallowed.
  vi.restoreAllMocks()
})

/** An account whose connections go through the relay. */
function open() {
  // The relay stands before the server's TLS port, so the account speaks TLS from the first byte.
  const account = testAccount(dovecot, { imap: { host: 'localhost', port: relay.port, secure: true } })
  backEnd.services.accounts.save(account, dovecot.password)
  return account
}

/**
 * The ten letters of the default body come back as `text` in the test of arrivals.
 */
const mail = (subject: string, size = 10) => `Subject: ${subject}\r\n\r\n${'x'.repeat(size)}\r\n`

test('operations of one account share a connection', async () => {
  const { id, username } = open()
  deliver(dovecot, username, mail('one'))
  const { imap } = backEnd.services
  // None waits for another here: the first to get its turn connects, and the other two find that
  // connection in the pool.
  await Promise.all([imap.listFolders(id), imap.sync({ accountId: id, folder: 'INBOX' }), imap.listFolders(id)])
  expect(relay.connections).toBe(1)
})

test('a connection lost while idle or in the middle of a download costs one repeat', async () => {
  const { id, username } = open()
  const { imap } = backEnd.services
  await imap.listFolders(id)
  // The line breaks while nothing is running, so the next operation has to notice it and connect
  // anew.
  relay.cut()
  await imap.listFolders(id)

  // Twenty messages of 50 KB make about 1000 KB, so a cut after 300 KB falls in the middle of the
  // download.
  for (let number = 1; number <= 20; number++) deliver(dovecot, username, mail(`m${number}`, 50 * KILOBYTE))
  relay.cutAfter(300 * KILOBYTE)
  const { messages } = await imap.sync({ accountId: id, folder: 'INBOX' })
  expect(messages.map(({ subject }) => subject)).toEqual(Array.from({ length: 20 }, (_, index) => `m${index + 1}`))
  // One connection at the start, one after the idle cut and one after the cut download.
  expect(relay.connections).toBe(3)
})

test('a flag change whose connection breaks is not taken for refused', async () => {
  const { id, username } = open()
  const { imap } = backEnd.services
  deliver(dovecot, username, mail('one'))
  await imap.sync({ accountId: id, folder: 'INBOX' })
  // After a single byte the line is gone, so the change can't get a complete answer. It must still
  // succeed, and the flag must be there in the next sync.
  relay.cutAfter(1)
  await imap.setFlags(id, 'INBOX', [1], { flagged: true })
  expect((await imap.sync({ accountId: id, folder: 'INBOX' })).messages[0]?.flags.flagged).toBe(true)
})

test('the Sent folder is looked up again when it was renamed, known by its name, and made when there is none', async () => {
  // With `auto = no` this server doesn't make a Sent folder by itself, so the first copy has to
  // create it.
  const bare = await startDovecot({ settings: 'namespace inbox {\n mailbox Sent {\n auto = no\n }\n}' })
  onTestFinished(bare.stop)
  const account = testAccount(bare)
  backEnd.services.accounts.save(account, bare.password)
  const { imap } = backEnd.services
  await imap.appendToSent(account.id, Buffer.from(mail('first')))
  // A second client renames folders behind the service's back, so what the service remembers of
  // them goes out of date.
  const other = new ImapFlow({ ...account.imap, auth: { user: account.username, pass: bare.password }, logger: false })
  onTestFinished(() => other.close())
  await other.connect()
  await other.mailboxRename('Sent', 'Old mail')
  await imap.appendToSent(account.id, Buffer.from(mail('second')))
  // Pairs each subject with its seen flag: copies of sent mail must be stored as read.
  const subjects = async (folder: string) =>
    (await imap.sync({ accountId: account.id, folder })).messages.map(({ subject, flags }) => [subject, flags.seen])
  expect(await subjects('Old mail')).toEqual([['first', true]])
  expect(await subjects('Sent')).toEqual([['second', true]])
  // The Turkish name for sent mail. The third copy must go there, next to the second, instead of
  // into a newly made Sent.
  await other.mailboxRename('Sent', 'Gönderilenler')
  await imap.appendToSent(account.id, Buffer.from(mail('third')))
  expect((await subjects('Gönderilenler')).flat()).toContain('third')
})

test('of mail that arrives after a mark only little is read, and nothing of what was there before', async () => {
  const { id, username } = open()
  const { imap } = backEnd.services
  deliver(dovecot, username, mail('before'))
  const marks = await imap.arrivalMarks(id)
  // INBOX holds one message with uid 1, so its mark is 1; Junk is empty, so its mark is 0.
  expect(marks).toEqual([
    { path: 'INBOX', after: 1 },
    { path: 'Junk', after: 0 }
  ])
  const [inbox, junk] = marks as [ArrivalMark, ArrivalMark]
  expect(await imap.arrivals(id, inbox)).toEqual([])

  deliver(dovecot, username, `X-Pelliwick-Request: abc\r\n${mail('your code')}`)
  deliver(dovecot, username, mail('large', 40_000))
  deliver(dovecot, username, mail('small'), { mailbox: 'Junk' })
  // Uid 1 lies at the mark and is left out. Neither of the two newer ones comes with its text, and
  // where the request header is missing, `headers` holds nothing but white space.
  expect(await imap.arrivals(id, inbox)).toEqual([
    { uid: 2, subject: 'your code', headers: expect.stringMatching(/^X-Pelliwick-Request: abc\r\n/) },
    { uid: 3, subject: 'large', headers: expect.stringMatching(/^\s*$/) }
  ])
  // The mark of Junk was 0, so uid 1 is new there. Here the text is read too, with its CRLF turned
  // into a single newline.
  expect(await imap.arrivals(id, junk)).toMatchObject([{ uid: 1, subject: 'small', text: 'xxxxxxxxxx\n' }])
})

test('a removed account answers nothing any more, whatever its server says', async () => {
  const { id } = open()
  const { imap } = backEnd.services
  const running = imap.sync({ accountId: id, folder: 'INBOX' })
  const waiting = imap.listFolders(id)
  const removed = 'This account was removed.'
  // Takes hold of both promises at once. They reject while the test waits for something else, and
  // would otherwise count as unhandled rejections.
  const outcomes = Promise.allSettled([running, waiting])
  // Before it has signed in: an empty folder is synced in no time.
  await expect.poll(() => relay.connections, { interval: 1 }).toBe(1)
  // The sync is under way and the listing still queued: the first loses its result, the second is
  // refused when its turn comes.
  await imap.removeAccount(id)
  for (const outcome of await outcomes) {
    expect(outcome).toMatchObject({ status: 'rejected', reason: { message: removed } })
  }
  await expect(imap.listFolders(id)).rejects.toThrow(removed)
  // The last request was refused before it could connect.
  expect(relay.connections).toBe(1)
})

test('a cancelled download ends at once and doesn’t come back', async () => {
  const { id, username } = open()
  const { imap } = backEnd.services
  deliver(dovecot, username, mail('large', 20 * KILOBYTE * KILOBYTE))
  const { uidValidity } = await imap.sync({ accountId: id, folder: 'INBOX', limit: 1 })
  const large = { accountId: id, folder: 'INBOX', uid: 1, uidValidity }

  const cancel = new AbortController()
  const download = imap.fetchSource(large, 60 * KILOBYTE * KILOBYTE, cancel.signal)
  // Waits in the queue behind the first download and shares its signal, so it must fail without
  // fetching anything.
  const waiting = imap.fetchSource(large, 60 * KILOBYTE * KILOBYTE, cancel.signal)
  const received = relay.received
  // More than 1 MB of the 20 MB has come through, which shows that the download is running when it
  // is cancelled.
  await expect.poll(() => relay.received - received).toBeGreaterThan(KILOBYTE * KILOBYTE)
  cancel.abort()
  await expect(download).rejects.toThrow('This download was cancelled.')
  await expect(waiting).rejects.toThrow('This download was cancelled.')
  // A second connection would mean that the cancelled download was taken for a lost one and
  // repeated.
  expect(relay.connections).toBe(1)

  await expect(imap.fetchSource(large, KILOBYTE * KILOBYTE)).rejects.toThrow(
    "This message is larger than 1 MB, so its attachments can't be opened here."
  )
  // Only uid 1 was delivered, so uid 2 stands for a message that is gone.
  await expect(imap.fetchSource({ ...large, uid: 2 }, KILOBYTE)).rejects.toThrow(
    'This message is no longer on the server.'
  )
})

test('messages that can’t be read are passed over and hold nothing up', async () => {
  const { id, username } = open()
  deliver(dovecot, username, mail('one'))
  deliver(dovecot, username, mail('huge', 41 * KILOBYTE * KILOBYTE))
  // Bytes without any header, among them NUL and 255, and then an entirely empty message: both
  // must be listed, not skipped.
  deliver(dovecot, username, Buffer.from([0, 255, 13, 10, 0, 200]))
  deliver(dovecot, username, '')
  deliver(dovecot, username, mail('last'))
  const result = await backEnd.services.imap.sync({ accountId: id, folder: 'INBOX' })
  expect(result.highestUid).toBe(5)
  // Only uid 2 is missing. Its 41 MB are 42,991,616 bytes and a few more for the header, which is
  // why the pattern of the warning begins with a 4.
  expect(result.messages.map(({ uid }) => uid)).toEqual([1, 3, 4, 5])
  expect(console.warn).toHaveBeenCalledWith(
    expect.stringMatching(/^\[imap\] skipping uid 2 in "INBOX": 4\d+ bytes exceeds the 40 MB limit$/)
  )
})

test('signing in over STARTTLS, and what is said when it fails', async () => {
  const { imap } = backEnd.services
  // Port 1 is only a filler: the cases that get as far as a server replace it.
  const verify = (endpoint: Partial<Endpoint>, password = dovecot.password) =>
    imap.verify(testAccount(dovecot, { imap: { host: 'localhost', port: 1, secure: false, ...endpoint } }), password)
  await verify({ port: dovecot.imapPort })
  await expect(verify({ port: dovecot.imapPort }, 'wrong')).rejects.toThrow(
    'Login failed: check the email address and app password'
  )
  // Nothing listens on a free port, so the connection is refused.
  await expect(verify({ port: await freePort() })).rejects.toThrow(
    'The mail server refused the connection. Check the server name and port.'
  )
  // Names under `.invalid` are reserved and never resolve.
  await expect(verify({ host: 'nowhere.invalid' })).rejects.toThrow(
    'Could not reach the mail server. Check your internet connection and the server name.'
  )
  // A TLS handshake with a port that begins in plain text has to fail.
  await expect(verify({ port: dovecot.imapPort, secure: true })).rejects.toThrow(
    'A secure connection to the mail server could not be established.'
  )
})

test('without TLS no password leaves this computer', async () => {
  const heard: string[] = []
  // Offers a plain login but no STARTTLS, and agrees to every command by sending its tag back with
  // OK. A client that went on without encryption would therefore get as far as sending its
  // password.
  const spy = createServer((client) => {
    client.write('* OK [CAPABILITY IMAP4rev1 AUTH=PLAIN] Ready\r\n')
    client.on('data', (data) => heard.push(data.toString()))
    client.on('data', (data) => client.write(`${data.toString().split(' ', 1)[0]} OK Done\r\n`))
    // Without a listener, a socket error would be thrown and end the test run.
    client.on('error', () => {})
  })
  await new Promise<void>((resolve) => spy.listen(0, '127.0.0.1', resolve))
  try {
    const { port } = spy.address() as AddressInfo
    const account = testAccount(dovecot, { imap: { host: 'localhost', port, secure: false } })
    await expect(backEnd.services.imap.verify(account, dovecot.password)).rejects.toThrow(
      'A secure connection to the mail server could not be established.'
    )
    // LOGIN and AUTHENTICATE are the IMAP commands that sign in, so neither may have been sent.
    expect(heard.join('')).not.toContain('LOGIN')
    expect(heard.join('')).not.toContain('AUTHENTICATE')
  } finally {
    spy.close()
  }
})
