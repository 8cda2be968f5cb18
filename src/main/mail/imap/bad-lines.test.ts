/*
 * Runs the app's IMAP service against a Dovecot server over a line that breaks, falls silent or
 * gives odd answers, and checks which mail arrives, which is reported as missed and where the next
 * sync goes on. `mailbox` saves an account that connects through the proxy and delivers its mail
 * straight to the server. A test then sets `proxy.interfere`, which sees the commands and answers
 * with a reply in the server's place, with a changed command and its ending, or with undefined to
 * let the command through. Later syncs are given the `uidValidity` and UIDs of earlier results by
 * hand.
 */
import { randomBytes } from 'node:crypto'
import { ImapFlow } from 'imapflow'
import { afterEach, beforeEach, expect, inject, onTestFinished, test, vi } from 'vitest'
import { type Dovecot, deliver, setReadable, startDovecot } from '../../../../e2e/servers/dovecot.ts'
import { type ImapProxy, startImapProxy } from '../../../../e2e/servers/imap-proxy.ts'
import { type MailBackEnd, startMailBackEnd, testAccount } from '../../../../e2e/servers/mailbox.ts'
import { startRelay } from '../../../../e2e/servers/relay.ts'
import type { SyncResult } from '../../../bridge/mail.ts'
import { LOGIN_FAILED_MESSAGE } from '../../../shared/login-failures.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { holdsUid, parseUidSet } from '../../../shared/uid-set.ts'
import { parsers } from '../parsing/parser-pool.ts'
import { UnreadableMessage } from '../parsing/parser-thread.ts'
import { isConnectionError } from './imap-errors.ts'
import { NetworkWatch } from './network-watch.ts'

/**
 * The tests share this server, while the back end and the proxy are new for each of them.
 */
const dovecot = inject('dovecot')
const MEGABYTE = 1024 * 1024

let backEnd: MailBackEnd
let proxy: ImapProxy
beforeEach(async () => {
  // Keeps the expected warnings out of the output, and records them for the test that looks for
  // one.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  backEnd = startMailBackEnd()
  proxy = await startImapProxy(dovecot.imapsPort)
})
afterEach(async () => {
  await backEnd.stop()
  proxy.stop()
  // Also takes back the spies that single tests put on `Date.now` and `parsers.read`, which would
  // otherwise reach into the next test.
  vi.restoreAllMocks()
})

/** An inbox with one mail for each size, which is that of its file. */
function mailbox(sizes: readonly number[], port = proxy.port, server: Dovecot = dovecot) {
  // Only the port differs from the server's own. The default is read at each call, so it is the
  // proxy of the running test.
  const account = testAccount(server, { imap: { host: 'localhost', port, secure: true } })
  backEnd.services.accounts.save(account, server.password)
  for (const size of sizes) {
    // Ten bytes become one line of 16 characters; longer files break after every 76. The encoding
    // adds over a third, so a file of 8 MB takes about 11 MB on the line.
    const file = randomBytes(size).toString('base64').replace(/.{76}/g, '$&\r\n')
    const headers = 'Content-Type: application/pdf\r\nContent-Transfer-Encoding: base64'
    deliver(server, account.username, `${headers}\r\n\r\n${file}\r\n`)
  }
  const inbox = { accountId: account.id, folder: 'INBOX' }
  return { account, inbox, sync: (more = {}) => backEnd.services.imap.sync({ ...inbox, ...more }) }
}

/**
 * Goes past the proxy, so that `interfere` doesn't touch what it does, unless `server` is given
 * with the proxy's port. The inbox is opened here because the flag and delete commands work on the
 * open folder.
 */
async function otherClient(user: string, server: Dovecot = dovecot): Promise<ImapFlow> {
  const auth = { user, pass: server.password }
  const client = new ImapFlow({ host: 'localhost', port: server.imapsPort, secure: true, auth, logger: false })
  onTestFinished(() => client.close())
  await client.connect()
  await client.mailboxOpen('INBOX')
  return client
}

const small = (count: number) => Array.from({ length: count }, () => 10)
const uidsOf = ({ messages }: { readonly messages: readonly MailMessage[] }) => messages.map(({ uid }) => uid)
const missedOf = ({ missed = [] }: Pick<SyncResult, 'missed'>) => missed.map(({ id, reason }) => `${id} ${reason}`)
/** The inboxes of these tests have no gaps, so that a position is a UID. */
const downloads = (command: string, uid: number) =>
  holdsUid(parseUidSet(/FETCH (\S+) .*BODY\.PEEK/.exec(command)?.[1] ?? ''), uid)

test('a connection that has died without a word is given up within seconds', async () => {
  const relay = await startRelay(dovecot.imapsPort)
  onTestFinished(relay.stop)
  const { sync } = mailbox(small(1), relay.port)
  await sync()
  relay.goSilent()
  // From here on the clock stands still, a minute after the first sync.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
  expect(uidsOf(await sync())).toEqual([1])
  // The second connection shows that the silent one was replaced.
  expect(relay.connections).toBe(2)
}, 30_000)

test('a command that waits is given up when the network changes, and only then', async () => {
  const client = await otherClient(mailbox(small(1)).account.username, { ...dovecot, imapsPort: proxy.port })
  // A promise that never settles leaves each further command without an answer. The client has
  // logged in before this, or it would hang there.
  proxy.interfere = () => new Promise(() => {})
  // Only intervals are faked; sockets and other timers run on as usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  let network = 'home'
  const listing = new NetworkWatch(() => network).during(client, () => client.fetchAll('1:*', { uid: true }))
  // A long wait alone must not end the command: on the same network the client is still usable
  // after 100 seconds.
  vi.advanceTimersByTime(100_000)
  expect(client.usable).toBe(true)
  network = 'train'
  vi.advanceTimersByTime(6000)
  await expect(listing).rejects.toSatisfy(isConnectionError)
})

test('a line that drops every 6 MB brings all mail whole, the newest first, also one larger than that', async () => {
  const relay = await startRelay(dovecot.imapsPort)
  onTestFinished(relay.stop)
  relay.cutEvery(6 * MEGABYTE)
  // The third mail is larger than what one connection carries before the cut, so it can arrive
  // only if its download goes on where the last one broke off.
  const sizes = [2, 0.001, 8, 2, 2, 0.001, 2, 2].map((size) => Math.round(size * MEGABYTE))
  const { inbox, sync } = mailbox(sizes, relay.port)
  const first = await sync()
  expect(first.highestUid).toBe(8)
  expect(uidsOf(first)).toContain(8)
  expect(uidsOf(first)).not.toContain(1)

  const messages = [...first.messages]
  while (messages.length < sizes.length) {
    // Pages are sorted by UID, so the first message is the oldest so far. The next page ends below
    // it and is put in front.
    const request = { ...inbox, uidValidity: first.uidValidity, beforeUid: messages[0]?.uid ?? 0 }
    messages.unshift(...(await backEnd.services.imap.fetchOlder(request)).messages)
  }
  expect(messages.map(({ attachments }) => attachments[0]?.size)).toEqual(sizes)
}, 60_000)

test.each(['NO [SERVERBUG] Internal error', 'BYE Internal error', 'OK Nothing'])(
  'messages to which the server says "%s" are passed over, and the others come',
  async (answer) => {
    const { sync } = mailbox(small(7))
    // A command for several messages fails as a whole if 3, 4 or 7 is among them. `FETCH 1:4`
    // brings nothing, so 1 and 2 arrive only when they are asked for without the others.
    proxy.interfere = (command) => ([3, 4, 7].some((uid) => downloads(command, uid)) ? answer : undefined)
    const first = await sync()
    expect([uidsOf(first), first.highestUid]).toEqual([[1, 2, 5, 6], 7])
    // Starting from 6 asks for 7 once more. It is passed over again, and `highestUid` still moves
    // to 7, or the sync would hang on this message for good.
    const next = await sync({ uidValidity: first.uidValidity, sinceUid: 6 })
    expect([uidsOf(next), next.highestUid]).toEqual([[], 7])
    expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('uid 7 in "INBOX"'))
  }
)

test('mail that the server can’t read hides no other, at the top, in the middle and further down', async () => {
  const { account, inbox, sync } = mailbox(small(7))
  for (const uid of [1, 5, 7]) setReadable(dovecot, account.username, uid, false)
  const first = await sync({ limit: 4 })
  // The limit of 4 covers UIDs 4 to 7. The unreadable 5 and 7 count towards it and are named as
  // missed, the newest first.
  expect([uidsOf(first), first.highestUid, missedOf(first)]).toEqual([[4, 6], 7, ['7 withheld', '5 withheld']])
  const { uidValidity } = first
  const older = await backEnd.services.imap.fetchOlder({ ...inbox, uidValidity, beforeUid: 4 })
  expect([uidsOf(older), older.exhausted, missedOf(older)]).toEqual([[2, 3], true, ['1 withheld']])

  setReadable(dovecot, account.username, 5, true)
  await (await otherClient(account.username)).messageDelete('1', { uid: true })
  // Nothing is newer than 7, so what comes is due to `missedIds` alone: 5 can be read again, 1 no
  // longer exists, and 7 is still withheld.
  const again = await sync({ uidValidity, sinceUid: 7, missedIds: ['1', '5', '7'] })
  expect([uidsOf(again), missedOf(again)]).toEqual([[5], ['1 gone', '7 withheld']])
}, 30_000)

test('an inbox whose only mail can’t be read is in order', async () => {
  const { account, sync } = mailbox(small(1))
  setReadable(dovecot, account.username, 1, false)
  const first = await sync()
  expect([first.highestUid, missedOf(first)]).toEqual([1, ['1 withheld']])
  setReadable(dovecot, account.username, 1, true)
  // With `sinceUid` already at 1, only `missedIds` can bring this message back.
  expect(uidsOf(await sync({ uidValidity: first.uidValidity, sinceUid: 1, missedIds: ['1'] }))).toEqual([1])
})

test('a server that limits its rate brings something with each look', async () => {
  const { sync } = mailbox(small(7))
  let left = 0
  // Lets through as many messages as `left` allows. With 3 left, a command for 1 to 7 becomes
  // `FETCH 1,2,3` and ends in the refusal; with none left, the refusal is the whole answer.
  proxy.interfere = (command) => {
    if (!command.includes('BODY.PEEK')) return undefined
    const uids = small(7).flatMap((_, index) => (downloads(command, index + 1) ? [index + 1] : []))
    const given = uids.slice(0, left)
    left -= given.length
    if (given.length === uids.length) return undefined
    const ending = 'NO [LIMIT] Slow down'
    return given.length > 0 ? { command: command.replace(/FETCH \S+/, `FETCH ${given.join(',')}`), ending } : ending
  }
  // When nothing at all came, the sync fails in the server's words instead of reporting seven
  // missed messages.
  await expect(sync()).rejects.toThrow('The server said: Slow down')
  left = 3
  const first = await sync()
  // Part of the mail counts as success: `highestUid` covers all seven, the other four are listed
  // as missed, and `resumeInMs` says when to look again.
  expect([uidsOf(first), first.highestUid, first.resumeInMs]).toEqual([[1, 2, 3], 7, 30_000])
  expect(missedOf(first)).toEqual([7, 6, 5, 4].map((uid) => `${uid} withheld`))
  left = 2
  const missedIds = (first.missed ?? []).map(({ id }) => id)
  const next = await sync({ uidValidity: first.uidValidity, sinceUid: 7, missedIds })
  expect([uidsOf(next), next.resumeInMs]).toEqual([[4, 5], 30_000])
})

test('a message on whose flags the server is silent isn’t taken for deleted', async () => {
  const { sync } = mailbox(small(3))
  const { uidValidity } = await sync()
  // Takes UID 2 out of the request for flags and still ends it with OK, so the server seems to
  // have nothing to say about that message.
  proxy.interfere = (command) =>
    /FETCH 1:3 .*FLAGS/.test(command) ? { command: command.replace('1:3', '1,3'), ending: 'OK Done' } : undefined
  const { flagUpdates, reconciledFlags } = await sync({ uidValidity, sinceUid: 3, reconcileUids: [2] })
  expect(flagUpdates.map(({ uid, flags }) => [uid, flags?.seen])).toEqual([
    [1, false],
    [2, undefined],
    [3, false]
  ])
  // The entry without flags means that nothing is known of 2, which is not the same as its being
  // gone.
  expect(reconciledFlags?.updates).toEqual([{ uid: 2 }])
})

test('nothing is passed over because of a server that is out of order, for good or for a moment', async () => {
  const { sync } = mailbox(small(4))
  // Every download is refused, so the fault can't lie with a single message, and the sync has to
  // fail.
  proxy.interfere = (command) => (command.includes('BODY.PEEK') ? 'NO Storage is down' : undefined)
  await expect(sync()).rejects.toThrow('Syncing mail failed. The server said: Storage is down')
  let failures = 2
  // The counter goes down only for downloads, because `&&` stops at other commands. Two of them
  // lose their connection, and the third gets through.
  proxy.interfere = (command) => (command.includes('BODY.PEEK') && failures-- > 0 ? 'BYE Restarting' : undefined)
  expect(uidsOf(await sync())).toEqual([1, 2, 3, 4])
})

test.each([
  { failure: new UnreadableMessage('it took too long'), uids: [2, 4], highestUid: 4 },
  { failure: new Error('The mail parser did not start'), uids: [2], highestUid: 2 }
])('a message is passed over for its own fault alone: $failure.message', async ({ failure, ...expected }) => {
  const { sync } = mailbox(small(4))
  // Bound before the spy is set, so that it is the real method. The first message is read by it,
  // the second fails, and later ones fall back to the real method.
  const read = parsers.read.bind(parsers)
  vi.spyOn(parsers, 'read').mockImplementationOnce(read).mockRejectedValueOnce(failure)
  // Starting from 1 leaves 2, 3 and 4, of which 3 fails. An unreadable message is skipped and 4
  // still comes; a parser that didn't start stops the sync at 2, so that 3 is asked for again.
  const result = await sync({ sinceUid: 1 })
  expect({ uids: uidsOf(result), highestUid: result.highestUid }).toEqual(expected)
})

test('when the server goes away in the middle, what has arrived counts and no more', async () => {
  const { sync } = mailbox([10, MEGABYTE, MEGABYTE, MEGABYTE])
  proxy.interfere = (command) => {
    if (!downloads(command, 3)) return undefined
    // New connections are turned away as well, so no second try can fetch 3.
    proxy.turnAway = 'Closed'
    return 'BYE Closed'
  }
  const result = await sync({ sinceUid: 1 })
  // `highestUid` stays at 2, so the next sync still finds 3 and 4.
  expect([uidsOf(result), result.highestUid]).toEqual([[2], 2])
})

test.each(['RFC822.SIZE', 'BODY.PEEK'])(
  'mail that is deleted just before its %s is read is no failure',
  async (item) => {
    const { account, sync } = mailbox(small(3))
    const other = await otherClient(account.username)
    proxy.interfere = async (command) => {
      // The proxy waits for the deletion before it passes the command on, so the server no longer
      // has the message when it is asked for it.
      if (command.includes(item)) await other.messageDelete('2', { uid: true })
      return undefined
    }
    expect(uidsOf(await sync())).toEqual([1, 3])
  }
)

test('a refused password is tried again only after a pause, or when the account is saved', async () => {
  const { account } = mailbox([])
  const logins = () => proxy.commands.filter((command) => /^(LOGIN|AUTHENTICATE)/.test(command)).length
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  // Started after the clock is faked, with a wrong password of its own. The back end of `mailbox`
  // never connects here, so the logins counted are those of this one.
  const timed = startMailBackEnd()
  onTestFinished(timed.stop)
  timed.services.accounts.save(account, 'changed elsewhere')
  const fails = () => expect(timed.services.imap.listFolders(account.id)).rejects.toThrow(LOGIN_FAILED_MESSAGE)
  await Promise.all([fails(), fails(), fails()])
  // Three requests at once share one failed login, as repeated ones could get the account locked.
  expect(logins()).toBe(1)
  vi.setSystemTime(Date.now() + 15 * 60_000)
  await fails()
  expect(logins()).toBe(2)
  // Saving ends the pause even though the password is still wrong, which the third login shows.
  timed.services.accounts.replace(account)
  await fails()
  expect(logins()).toBe(3)
})

test.each([
  ['NO [UNAVAILABLE] Try later', 'Try later'],
  ['NO [INUSE] Locked', 'Locked'],
  ['NO [LIMIT] Slow down', 'Slow down'],
  ['NO Too many simultaneous connections', 'Too many simultaneous connections']
])('a login answered with "%s" doesn’t blame the password', async (answer, said) => {
  const { sync } = mailbox(small(1))
  proxy.interfere = (command) => (/^(LOGIN|AUTHENTICATE)/.test(command) ? answer : undefined)
  await expect(sync()).rejects.toThrow(`Syncing mail failed. The server said: ${said}`)
  // The clock hasn't moved, so the next sync succeeds at once: such an answer starts no pause,
  // unlike a refused password.
  proxy.interfere = () => undefined
  expect(uidsOf(await sync())).toEqual([1])
})

test('a server that turns a connection away is quoted', async () => {
  proxy.turnAway = 'Too many connections'
  await expect(mailbox([]).sync()).rejects.toThrow('Syncing mail failed. The server said: Too many connections')
})

test('without MOVE and UIDPLUS, what another client marked as deleted outlives a move, even a broken one', async () => {
  // Needs a server of its own, since the capabilities hold for the whole server.
  const old = await startDovecot({ capability: 'IMAP4rev1' })
  onTestFinished(old.stop)
  const line = await startImapProxy(old.imapsPort)
  onTestFinished(line.stop)
  const { account, inbox } = mailbox(small(3), line.port, old)
  const other = await otherClient(account.username, old)
  await other.messageFlagsAdd('1', ['\\Deleted'], { uid: true })
  let breaks = 1
  // Without UIDPLUS there is only the plain EXPUNGE, which removes whatever is marked as deleted,
  // also the other client's message 1. The first one breaks the connection at the point where the
  // move is half done.
  line.interfere = (command) => (command === 'EXPUNGE' && breaks-- > 0 ? 'BYE Restarting' : undefined)
  await backEnd.services.imap.move({ ...inbox, uids: [2], target: 'trash' })

  // Gives the server the occasion to tell this client that 2 has gone.
  await other.noop()
  const left = await other.fetchAll('1:*', { flags: true }, { uid: true })
  expect(left.map(({ uid, flags }) => [uid, flags?.has('\\Deleted')])).toEqual([
    [1, true],
    [3, false]
  ])
  // One message, not two: the move that was taken up again made no second copy.
  expect(await other.status('Trash', { messages: true })).toMatchObject({ messages: 1 })
})

/** Six mails, of which the newest two are synced and the next two were asked for as a page of older mail. */
async function afterOnePage(more: { readonly idle?: true } = {}) {
  const { account, inbox, sync } = mailbox(small(6))
  const { imap } = backEnd.services
  const { uidValidity } = await sync({ limit: 2 })
  const pageBelow = (beforeUid: number) => imap.fetchOlder({ ...inbox, uidValidity, beforeUid, limit: 2, ...more })
  expect(uidsOf(await pageBelow(5))).toEqual([3, 4])
  // It has its turn after whatever was begun meanwhile.
  await imap.listFolders(account.id)
  // UID 1 belongs to the page after the one just read, so a download of it can only come from
  // reading ahead.
  return { account, pageBelow, downloadsOfLast: () => proxy.commands.filter((line) => downloads(line, 1)).length }
}

test('the next page is read ahead, and comes as it is on the server when it is asked for', async () => {
  const { account, pageBelow, downloadsOfLast } = await afterOnePage()
  expect(downloadsOfLast()).toBe(1)
  const other = await otherClient(account.username)
  // Without the `uid` option these are positions. The inbox has no gaps yet, so they match the
  // UIDs.
  await other.messageFlagsAdd('1', ['\\Flagged'])
  await other.messageDelete('2')

  const { messages, exhausted } = await pageBelow(3)
  expect(messages.map(({ uid, flags }) => [uid, flags.flagged])).toEqual([[1, true]])
  expect(exhausted).toBe(true)
  // Still one download: the new flag and the deletion were picked up without fetching the contents
  // again.
  expect(downloadsOfLast()).toBe(1)
})

test('a page that nobody waits for ends when someone else wants the line', async () => {
  const { account, inbox, sync } = mailbox([2, 2, 2, 0.001].map((size) => Math.round(size * MEGABYTE)))
  const { imap } = backEnd.services
  const { uidValidity } = await sync({ limit: 1 })
  const page = imap.fetchOlder({ ...inbox, uidValidity, beforeUid: 4, idle: true })
  // Not awaited yet, because it has to stand in line while the page is being read.
  const listing = imap.listFolders(account.id)
  // The page stops after 3 and says so with `exhausted: false`, so the next request goes on below
  // 3 and misses nothing.
  expect(await page).toMatchObject({ messages: [{ uid: 3 }], oldestUid: 3, exhausted: false })
  await listing
  expect(uidsOf(await imap.fetchOlder({ ...inbox, uidValidity, beforeUid: 3, idle: true }))).toEqual([1, 2])
})

test('nothing is read ahead of a page that nobody waits for', async () => {
  expect((await afterOnePage({ idle: true })).downloadsOfLast()).toBe(0)
})

test.each(['NO Not now', 'BYE Internal error', 'OK Nothing'])(
  'reading ahead that the server answers with "%s" costs no mail',
  async (answer) => {
    // Set before the pages are asked for, so that it meets the reading ahead; UID 1 isn't in
    // either of the pages read before.
    proxy.interfere = (command) => (downloads(command, 1) ? answer : undefined)
    const { pageBelow } = await afterOnePage()
    proxy.interfere = () => undefined
    expect(uidsOf(await pageBelow(3))).toEqual([1, 2])
  }
)
