/*
 * Sends folder requests to a back end that talks to real Dovecot servers, and checks syncing,
 * paging, flags and moves. The first group runs on two servers, the shared one and one with few
 * capabilities, while a second IMAP client, `other`, changes the mailbox without the back end
 * knowing. The second group sets up single situations such as lost connections, resumed moves, and
 * folders that are full or can only be read. The tests count on each account starting empty, so
 * that the first message in a folder has UID 1 and requests can name UIDs literally.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { ImapFlow } from 'imapflow'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, inject, onTestFinished, test, vi } from 'vitest'
import { type Dovecot, deliver, startDovecot } from '../../../e2e/servers/dovecot.ts'
import { type MailBackEnd, startMailBackEnd, testAccount } from '../../../e2e/servers/mailbox.ts'
import type { MailAccount } from '../../shared/mail-account.ts'

/**
 * The subject is the Message-ID as well. Two mails with the same subject therefore share an ID,
 * which the test of a resumed move uses on purpose.
 */
const mail = (subject: string, body = 'Hello') =>
  `From: Ann <ann@mail.test>\r\nTo: robin@mail.test\r\nSubject: ${subject}\r\nMessage-ID: <${subject}@mail.test>\r\n\r\n${body}\r\n`

/** What every server has to offer, and no folder but the inbox. The shared one has much more. */
const BARE = {
  capability: 'IMAP4rev1 LITERAL+ ID',
  settings: `namespace inbox {
  ${['Sent', 'Drafts', 'Trash', 'Junk', 'Archive'].map((name) => `mailbox ${name} {\n auto = no\n}`).join('\n')}
}`
}

/**
 * Belongs to this file and is stopped at its end, unlike the injected server. The second group
 * uses it too.
 */
let bare: Dovecot & { stop(): void }
beforeAll(async () => {
  bare = await startDovecot(BARE)
})
afterAll(() => bare.stop())

// The servers are given as functions because this table is built before `beforeAll` has run, when
// `bare` is still undefined.
describe.each([
  ['a modern server', () => inject('dovecot')],
  ['a server without extensions', () => bare]
])('%s', (_name, server) => {
  let dovecot: Dovecot
  let backEnd: MailBackEnd
  let account: MailAccount
  let accountId: string
  let other: ImapFlow

  beforeEach(async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    dovecot = server()
    backEnd = startMailBackEnd()
    account = testAccount(dovecot)
    accountId = account.id
    backEnd.services.accounts.save(account, dovecot.password)
    // Only created here. Tests that need a second client connect it themselves. Without automatic
    // IDLE it sends just the commands a test gives it.
    other = new ImapFlow({
      ...account.imap,
      auth: { user: account.username, pass: dovecot.password },
      logger: false,
      disableAutoIdle: true
    })
  })
  afterEach(async () => {
    // Runs for tests that never connected `other` too, so it closes the client instead of logging
    // out.
    other.close()
    await backEnd.stop()
    vi.restoreAllMocks()
  })

  // `flags` takes Maildir letters, such as `S` for a message that has been seen.
  const put = (subject: string, flags = '') => deliver(dovecot, account.username, mail(subject), { flags })
  // `request` is spread last, so a test can name another folder in place of INBOX.
  const sync = (request: object = {}) => backEnd.request('mail:sync', { accountId, folder: 'INBOX', ...request })
  const subjects = (messages: readonly { subject: string }[]) => messages.map(({ subject }) => subject)

  test('an empty folder, then its newest mail, then only what is new', async () => {
    expect(await sync()).toMatchObject({ highestUid: 0, messages: [], vanishedUids: [], reset: false })
    for (const subject of ['one', 'two', 'three']) put(subject)
    // The limit keeps the newest messages, UIDs 2 and 3, yet they come oldest first.
    const first = await sync({ limit: 2 })
    expect(subjects(first.messages)).toEqual(['two', 'three'])
    expect(first).toMatchObject({ highestUid: 3, flagUpdates: [], vanishedUids: [] })

    const known = { uidValidity: first.uidValidity, sinceUid: 3 }
    put('four')
    const next = await sync(known)
    expect(subjects(next.messages)).toEqual(['four'])
    expect(next).toMatchObject({ highestUid: 4, vanishedUids: [] })
    // Flags are reported for the messages up to `sinceUid`. Message 4 is new and brings its flags
    // with it, so it is not in this list.
    expect(next.flagUpdates.map(({ uid }) => uid)).toEqual([1, 2, 3])
    // Not a matter of course: in IMAP the range `5:*` also matches the last message, here 4, when
    // nothing newer exists. It must not be returned again as new.
    expect((await sync({ ...known, sinceUid: 4 })).messages).toEqual([])
  })

  test('what another client did', async () => {
    for (let number = 1; number <= 6; number++) put(`m${number}`)
    const { uidValidity } = await sync()
    await other.connect()
    await other.mailboxOpen('INBOX')
    // `uid: true` makes the number a UID. Otherwise IMAP takes it for a position, and positions
    // shift once a message is deleted.
    await other.messageFlagsAdd('2', ['\\Seen', '\\Flagged'], { uid: true })
    await other.messageDelete('4', { uid: true })

    // The list has 2 twice, the deleted 4, and 9, which lies above `sinceUid` and never existed.
    // The answer names 2 once, reports 4 as vanished and leaves 9 out of both lists.
    const result = await sync({ uidValidity, sinceUid: 6, reconcileUids: [2, 2, 4, 9] })
    expect(result.vanishedUids).toEqual([4])
    expect(result.flagUpdates).toContainEqual({ uid: 2, flags: { seen: true, flagged: true, answered: false } })
    expect(result.reconciledFlags).toEqual({
      requestedUids: [2, 4],
      updates: [{ uid: 2, flags: { seen: true, flagged: true, answered: false } }]
    })
  })

  test('a folder that was made anew under the same name', async () => {
    await other.connect()
    await other.mailboxCreate('Projects')
    const projects = { accountId, folder: 'Projects' }
    deliver(dovecot, account.username, mail('old'), { mailbox: 'Projects' })
    const { uidValidity } = await backEnd.request('mail:sync', projects)
    await other.mailboxDelete('Projects')
    // Dovecot takes the second as the folder's number.
    await expect.poll(() => Date.now() / 1000).toBeGreaterThan(uidValidity + 1)
    await other.mailboxCreate('Projects')
    deliver(dovecot, account.username, mail('new'), { mailbox: 'Projects' })

    // The new folder's only message has UID 1, like the old one. Going by UIDs alone, a sync since
    // 1 would find nothing new and `new` would stay hidden. The changed UIDVALIDITY is what makes
    // the sync start over.
    const result = await backEnd.request('mail:sync', { ...projects, uidValidity, sinceUid: 1, reconcileUids: [1] })
    expect(result).toMatchObject({ reset: true, highestUid: 1, vanishedUids: [], flagUpdates: [] })
    expect(result).not.toHaveProperty('reconciledFlags')
    expect(subjects(result.messages)).toEqual(['new'])
    // For older mail a reset brings no messages and hands `beforeUid` back as `oldestUid`.
    expect(await backEnd.request('mail:fetch-older', { ...projects, uidValidity, beforeUid: 9 })).toMatchObject({
      reset: true,
      messages: [],
      oldestUid: 9
    })
    // UID 1 does exist in the new folder, but it is a different message. The old UIDVALIDITY sent
    // along must stop the change, or the wrong mail would be flagged or thrown away. The last
    // check reads the flag to show that nothing was touched.
    const gone = 'This message is no longer on the server. Refresh and try again.'
    await expect(
      backEnd.request('mail:set-flags', accountId, 'Projects', [1], { flagged: true }, uidValidity)
    ).rejects.toThrow(gone)
    await expect(
      backEnd.request('mail:move', { ...projects, uids: [1], target: 'trash', uidValidity })
    ).rejects.toThrow(gone)
    expect((await backEnd.request('mail:sync', projects)).messages[0]?.flags.flagged).toBe(false)
  })

  test('older mail comes page by page, over gaps, until there is no more', async () => {
    for (let number = 1; number <= 30; number++) put(`m${number}`)
    const { uidValidity } = await sync({ limit: 1 })
    await other.connect()
    await other.mailboxOpen('INBOX')
    // Leaves UIDs 2 to 4 and 25 to 30, with a gap of twenty between them.
    await other.messageDelete('1,5:24', { uid: true })

    const older = (beforeUid: number) =>
      backEnd.request('mail:fetch-older', { accountId, folder: 'INBOX', uidValidity, beforeUid, limit: 4 })
    const first = await older(30)
    expect(first).toMatchObject({ oldestUid: 26, exhausted: false, reset: false })
    expect(subjects(first.messages).toSorted()).toEqual(['m26', 'm27', 'm28', 'm29'])
    // One page has to reach across the gap: below 26 come 25, 4, 3 and 2. It is full at four
    // messages and still the last, because nothing is left below 2.
    const last = await older(26)
    expect(last).toMatchObject({ oldestUid: 2, exhausted: true })
    expect(subjects(last.messages).toSorted()).toEqual(['m2', 'm25', 'm3', 'm4'])
    // Nothing can lie below UID 1, so the answer is empty and `oldestUid` stays at the value that
    // was asked for.
    expect(await older(1)).toMatchObject({ messages: [], exhausted: true, oldestUid: 1 })
  })

  test('unread mail from before the account counts as read, on the first sync of the inbox only', async () => {
    put('old')
    put('read', 'S')
    const seen = async (request: object) => (await sync(request)).messages.map(({ flags }) => flags.seen)
    // Both messages were delivered just now, after a limit that lies an hour back, so each keeps
    // its own flag.
    expect(await seen({ markReadBefore: Date.now() - 3_600_000 })).toEqual([false, true])
    // With a cursor the limit has no effect: `old` is still reported as unread although the limit
    // lies an hour ahead. Only the sync without a cursor below counts it as read.
    expect((await sync({ markReadBefore: Date.now() + 3_600_000, sinceUid: 1 })).flagUpdates[0]?.flags?.seen).toBe(
      false
    )
    expect(await seen({ markReadBefore: Date.now() + 3_600_000 })).toEqual([true, true])
  })

  test('flags and moves reach the server', async () => {
    for (const subject of ['one', 'two', 'three']) put(subject)
    await backEnd.request('mail:set-flags', accountId, 'INBOX', [1, 3], { flagged: true, seen: true })
    // Changes only the flags it names. Message 3 keeps `flagged` from the line before, while
    // `seen` is taken back.
    await backEnd.request('mail:set-flags', accountId, 'INBOX', [3], { answered: true, seen: false })
    expect((await sync()).messages.map(({ flags }) => flags)).toEqual([
      { seen: true, flagged: true, answered: false },
      { seen: false, flagged: false, answered: false },
      { seen: false, flagged: true, answered: true }
    ])

    const move = (uids: number[], target: 'archive' | 'trash' | { path: string }) =>
      backEnd.request('mail:move', { accountId, folder: 'INBOX', uids, target })
    // The order matters on the bare server. It starts with no Archive folder, and this move makes
    // one. The next move names the folder by its path, and a path has to exist, as the refused
    // `Nowhere` shows.
    await move([1], 'archive')
    await move([2], { path: 'Archive' })
    // A move into the folder the message is already in succeeds and leaves it there.
    await move([3], { path: 'INBOX' })
    await expect(move([3], { path: 'Nowhere' })).rejects.toThrow('That folder no longer exists on this account.')
    const inFolder = async (folder: string) => subjects((await sync({ folder })).messages)
    expect(await inFolder('INBOX')).toEqual(['three'])
    expect(await inFolder('Archive')).toEqual(['one', 'two'])
  })

  test('messages move also when another client has just deleted one of them', async () => {
    for (const subject of ['one', 'two', 'three']) put(subject)
    // Lets the back end see all three messages before the other client deletes one, so what it
    // knows of the folder is out of date when the move comes.
    await sync()
    await other.connect()
    await other.mailboxOpen('INBOX')
    await other.messageDelete('2', { uid: true })
    // The missing message 2 neither fails the move nor holds up the other two.
    await backEnd.request('mail:move', { accountId, folder: 'INBOX', uids: [1, 2, 3], target: 'archive' })
    expect(subjects((await sync()).messages)).toEqual([])
    expect(subjects((await sync({ folder: 'Archive' })).messages)).toEqual(['one', 'three'])
  })

  test('a folder that was renamed meanwhile is looked up again', async () => {
    put('one')
    put('two')
    await other.connect()
    await other.mailboxCreate('Projects')
    const move = (uid: number) =>
      backEnd.request('mail:move', { accountId, folder: 'INBOX', uids: [uid], target: { path: 'Projects' } })
    // Makes the back end find `Projects` once, before the folder is renamed.
    await move(1)
    await other.mailboxRename('Projects', 'Plans')
    // The first attempt still goes to the known path and fails with the server's own words. That
    // failure makes the back end look the folders up again, so the second attempt can say that the
    // folder is gone. Neither attempt may lose the message.
    await expect(move(2)).rejects.toThrow('The server did not move the messages. The server said: ')
    await expect(move(2)).rejects.toThrow('That folder no longer exists on this account.')
    expect(subjects((await sync()).messages)).toEqual(['two'])
  })
})

describe('a server of its own kind', () => {
  let backEnd: MailBackEnd
  beforeEach(() => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    backEnd = startMailBackEnd()
  })
  afterEach(async () => {
    await backEnd.stop()
    vi.restoreAllMocks()
  })

  // Stores the account directly, without signing in, on whichever server the test has chosen.
  const open = (dovecot: Dovecot) => {
    const account = testAccount(dovecot)
    backEnd.services.accounts.save(account, dovecot.password)
    return account
  }

  test('an account without a folder of that kind', async () => {
    const { id, username } = open(bare)
    deliver(bare, username, mail('spam'))
    // A missing junk folder is not made, in contrast to the archive folder, which the bare server
    // gains with the first move to it.
    const move = backEnd.request('mail:move', { accountId: id, folder: 'INBOX', uids: [1], target: 'junk' })
    await expect(move).rejects.toThrow('No Junk folder was found on this account.')
  })

  test('a connection lost between copying and deleting leaves one copy', async () => {
    const { id, username } = open(bare)
    deliver(bare, username, mail('one'))
    // The bare server has no MOVE, so a move is a copy followed by a delete. Here the copy has
    // been made when the connection closes, in place of the first delete. To finish the move, the
    // back end has to delete without copying again.
    vi.spyOn(ImapFlow.prototype, 'messageDelete').mockImplementationOnce(async function (this: ImapFlow) {
      this.close()
      return false
    })
    await backEnd.request('mail:move', { accountId: id, folder: 'INBOX', uids: [1], target: 'archive' })
    const inFolder = async (folder: string) => (await backEnd.request('mail:sync', { accountId: id, folder })).messages
    expect(await inFolder('INBOX')).toHaveLength(0)
    expect(await inFolder('Archive')).toHaveLength(1)
  })

  test('a connection lost before the copy is confirmed leaves one copy', async () => {
    const { id, username } = open(bare)
    deliver(bare, username, mail('one'))
    // Taken before the spy is set. Read from the prototype inside the mock, it would be the mock
    // itself.
    const { messageCopy } = ImapFlow.prototype
    vi.spyOn(ImapFlow.prototype, 'messageCopy').mockImplementationOnce(async function (this: ImapFlow, ...args) {
      // The copy really happens on the server, but the caller hears `false` and finds the
      // connection closed. It has to find out that the copy exists before it tries again, or
      // Archive would hold two.
      await messageCopy.apply(this, args)
      this.close()
      return false
    })
    await backEnd.request('mail:move', { accountId: id, folder: 'INBOX', uids: [1], target: 'archive' })
    expect((await backEnd.request('mail:sync', { accountId: id, folder: 'Archive' })).messages).toHaveLength(1)
  })

  test('a resumed move copies what is missing, whatever else bears its Message-ID', async () => {
    const { id, username } = open(bare)
    // UIDs 1 to 4. The second has no Message-ID, and the last two share one but differ in their
    // text.
    for (const source of [mail('one'), 'Subject: no id\r\n\r\nHi', mail('scan'), mail('scan', 'Another page')]) {
      deliver(bare, username, source)
    }
    const move = { accountId: id, folder: 'INBOX', target: 'archive' } as const
    // The first move copies 1 to 3 but deletes nothing, so INBOX still has four messages and
    // Archive three.
    vi.spyOn(ImapFlow.prototype, 'messageDelete').mockResolvedValueOnce(false)
    await expect(backEnd.request('mail:move', { ...move, uids: [1, 2, 3] })).rejects.toThrow('did not move')

    // Messages 1 to 3 already have their copies and must not be copied again, not even the one
    // without a Message-ID. Message 4 finds its Message-ID in Archive too, but on the other scan,
    // so it must still be copied. Archive ends with four messages: three would mean a lost page,
    // more a duplicate.
    await backEnd.request('mail:move', { ...move, uids: [1, 2, 3, 4], resumed: true })
    const inFolder = async (folder: string) => (await backEnd.request('mail:sync', { accountId: id, folder })).messages
    expect(await inFolder('INBOX')).toEqual([])
    expect((await inFolder('Archive')).map(({ subject }) => subject)).toEqual(['one', 'no id', 'scan', 'scan'])
  })

  test('a resumed move takes nothing in a view of all mail for a copy', async () => {
    // SPECIAL-USE has to be among the capabilities, since it is how the client learns that
    // `Everything` is marked `\All`.
    const all = await startDovecot({
      capability: 'IMAP4rev1 LITERAL+ SPECIAL-USE ID',
      settings: `${BARE.settings}\nnamespace inbox {\n mailbox Everything {\n auto = create\n special_use = \\All\n}\n}`
    })
    onTestFinished(all.stop)
    const { id, username } = open(all)
    deliver(all, username, mail('one'))
    const move = { accountId: id, folder: 'INBOX', uids: [1], target: { path: 'Everything' } }
    vi.spyOn(ImapFlow.prototype, 'messageDelete').mockResolvedValueOnce(false)
    await expect(backEnd.request('mail:move', move)).rejects.toThrow('did not move')
    await backEnd.request('mail:move', { ...move, resumed: true })
    // In a folder of all mail, a matching message may be the original itself and not a copy.
    // Deleting on that evidence could lose the mail, so the resumed move copies again and two
    // messages are the expected result.
    expect((await backEnd.request('mail:sync', { accountId: id, folder: 'Everything' })).messages).toHaveLength(2)
  })

  test('a folder that can only be read says so', async () => {
    const shared = await startDovecot({ accessLists: true })
    onTestFinished(shared.stop)
    const { id: accountId, username } = open(shared)
    deliver(shared, username, mail('rules'), { mailbox: 'Team' })
    // `lr` leaves the owner the rights to look the folder up and to read it, nothing more. The
    // file is written after the delivery, because the delivery is what creates the `.Team`
    // directory.
    writeFileSync(join(shared.folder, 'mail', username, '.Team', 'dovecot-acl'), 'owner lr\n')
    const star = backEnd.request('mail:set-flags', accountId, 'Team', [1], { flagged: true })
    await expect(star).rejects.toThrow('This folder can only be read.')
    const move = backEnd.request('mail:move', { accountId, folder: 'Team', uids: [1], target: 'archive' })
    await expect(move).rejects.toThrow('The server did not move the messages. This folder can only be read.')
  })

  test('a full target without MOVE: what could not be copied is not deleted', async () => {
    // The message takes about 8 of the 10 kilobytes, so the original fits but a copy beside it
    // does not. The copy fails, and the delete that would follow must not happen.
    const full = await startDovecot({ ...BARE, quota: { kilobytes: 10 } })
    try {
      const { id, username } = open(full)
      deliver(full, username, mail('large', 'x'.repeat(8000)))
      const move = backEnd.request('mail:move', { accountId: id, folder: 'INBOX', uids: [1], target: 'archive' })
      await expect(move).rejects.toThrow('did not move the messages. The server said: Quota exceeded')
      const { messages } = await backEnd.request('mail:sync', { accountId: id, folder: 'INBOX' })
      expect(messages.map(({ subject }) => subject)).toEqual(['large'])
    } finally {
      full.stop()
    }
  })
})
