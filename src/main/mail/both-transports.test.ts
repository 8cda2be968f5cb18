/*
 * Runs one set of checks twice, over IMAP and over the Gmail API, and expects the same answers
 * from both. The servers start once for the whole file, while each test gets a fresh back end and
 * signs in under a new address. Tests put mail on the server through `receive`, or have the back
 * end send it, and then look at what requests such as `mail:sync` return. The small helpers turn a
 * message or a sync result into the next request, and choose between UIDs and Gmail ids by which
 * fields are present.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, inject, onTestFinished, test, vi } from 'vitest'
import { deliver } from '../../../e2e/servers/dovecot.ts'
import { type GmailServer, startGmail } from '../../../e2e/servers/gmail.ts'
import { type IdentityProvider, startIdentityProvider } from '../../../e2e/servers/identity-provider.ts'
import { type MailBackEnd, startMailBackEnd } from '../../../e2e/servers/mailbox.ts'
import { routeNames } from '../../../e2e/servers/names.ts'
import { type Smtp, startSmtp } from '../../../e2e/servers/smtp.ts'
import type { MoveTarget, SyncResult } from '../../bridge/mail.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import type { MailMessage, SpecialUse } from '../../shared/mail-message.ts'
import type { AttachmentFile } from './mail-transport.ts'

// What a mailbox does, it does whichever way it is read. These checks ask as the page does.

const dovecot = inject('dovecot')
let identity: IdentityProvider
let google: GmailServer
let smtp: Smtp
// `routeNames` comes after both servers are up because it needs the names they hand out. SMTP
// delivers into the same Dovecot that IMAP reads, so mail sent by an account can turn up in its
// own inbox. Some tests provoke failures on purpose, and the two mocks keep what is logged then
// out of the test output.
beforeAll(async () => {
  identity = await startIdentityProvider({ email: '' })
  google = await startGmail((token) => identity.ownerOf(token))
  smtp = await startSmtp({ password: dovecot.password, deliverTo: dovecot })
  routeNames({ ...identity.names, ...google.names })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
// Dovecot is not stopped here: it was injected, so it does not belong to this file.
afterAll(() => Promise.all([identity.stop(), google.stop(), smtp.stop()]))

/**
 * The two steps that differ by transport. The tests do the rest through back end requests, so
 * another transport needs only these two.
 */
interface Mailbox {
  signIn(backEnd: MailBackEnd, email: string): Promise<MailAccount>
  receive(email: string, source: string): void
}

/**
 * The functions read `smtp`, `identity` and `google` when they are called, not when this table is
 * built. That matters because `describe.each` needs the table before `beforeAll` has assigned
 * them.
 */
const transports: Readonly<Record<string, Mailbox>> = {
  IMAP: {
    signIn: ({ request }, email) =>
      request('accounts:add', {
        email,
        password: dovecot.password,
        provider: 'imap',
        imap: { host: dovecot.host, port: dovecot.imapsPort, secure: true },
        smtp: { host: smtp.host, port: smtp.port, secure: false }
      }),
    receive: (email, source) => deliver(dovecot, email, source)
  },
  'the Gmail API': {
    // The order counts: the provider has to know the user, and the client id has to be configured,
    // before the connect request begins the sign-in.
    async signIn({ request }, email) {
      identity.user = { email }
      await request('accounts:oauth-config', { provider: 'gmail', clientId: 'client' })
      return request('accounts:oauth-connect', { provider: 'gmail', email })
    },
    receive: (email, source) => void google.mailbox(email).add(source)
  }
}

const PNG = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10, 0])
/**
 * One HTML part, one image that it shows through `cid:logo`, and one text attachment whose name
 * tries to climb out of its folder. The empty strings end each header block, and the lines are
 * joined with CRLF as mail requires. A test swaps the body `Notes` for a long text with `replace`,
 * which works because the capitalised word occurs only there.
 */
const withFiles = [
  'Subject: Files',
  'Content-Type: multipart/mixed; boundary=b',
  '',
  '--b',
  'Content-Type: text/html',
  '',
  '<p>Look</p><img src="cid:logo">',
  '--b',
  'Content-Type: image/png; name=logo.png',
  'Content-ID: <logo>',
  'Content-Transfer-Encoding: base64',
  '',
  PNG.toString('base64'),
  '--b',
  'Content-Type: text/plain; name="../notes.txt"',
  'Content-Disposition: attachment',
  '',
  'Notes',
  '--b--',
  ''
].join('\r\n')

/**
 * Declared outside `describe.each`, so it keeps counting across both transports. With the time
 * added, no address repeats, and no test finds mail left by another on the shared Dovecot.
 */
let number = 0

describe.each(Object.entries(transports))('over %s', (_name, { signIn, receive }) => {
  let backEnd: MailBackEnd
  let accountId: string
  let email: string
  let saved: AttachmentFile[]
  beforeEach(async () => {
    saved = []
    backEnd = startMailBackEnd({
      // Takes the place of the browser: fetching the address is all the sign-in needs to proceed.
      openExternal: async (url) => void fetch(url),
      attachments: {
        preview: async () => {},
        // Keeps the file in memory and answers with a made-up path. For `notes.txt` that is
        // `/home/ann/notes.txt`, of which the reply to the page shows only the name.
        async save(file) {
          saved.push(file)
          return `/home/ann/${file.filename}`
        }
      }
    })
    // Registered before the sign-in, so the back end is stopped even when signing in fails.
    onTestFinished(backEnd.stop)
    email = `user${++number}.${Date.now()}@mail.test`
    accountId = (await signIn(backEnd, email)).id
  })

  // The subject is also the Message-ID, so within one mailbox each subject should be used once.
  const mail = (subject: string) =>
    receive(email, `Message-ID: <${subject}@mail.test>\r\nSubject: ${subject}\r\n\r\nHello`)
  // Sorted, so that a check does not depend on the order in which a transport returns messages.
  // Duplicates stay visible.
  const subjects = (messages: readonly MailMessage[]) => messages.map(({ subject }) => subject).sort()
  const sync = (folder = 'INBOX', more: object = {}) => backEnd.request('mail:sync', { accountId, folder, ...more })
  /** The next sync after that one. */
  const goOn = ({ folder, gmailHistoryId, uidValidity, highestUid }: SyncResult) =>
    sync(folder, gmailHistoryId === undefined ? { uidValidity, sinceUid: highestUid } : { gmailHistoryId })
  // Syncs without a cursor, so it sees the folder as it is now. The count is checked first, which
  // is what makes the cast of `messages[0]` true.
  const onlyMessage = async (folder = 'INBOX') => {
    const { messages } = await sync(folder)
    expect(messages.length).toBe(1)
    return messages[0] as MailMessage
  }
  // The uses are tried in the order given. For `archive, all`, an account that has an archive
  // folder gets that one, and one without it gets the folder of all mail.
  const folderFor = async (...uses: readonly SpecialUse[]) => {
    const folders = await backEnd.request('mail:list-folders', accountId)
    const found = uses.map((use) => folders.find(({ specialUse }) => specialUse === use)).find(Boolean)
    return found?.path ?? ''
  }
  // Sends one kind of identifier only. The Gmail branch of `mail:move` insists on an empty `uids`
  // list beside the Gmail ids, and the IMAP branch on no Gmail ids at all.
  const move = ({ folder, uid, gmailMessageId }: MailMessage, target: MoveTarget) =>
    backEnd.request('mail:move', {
      ...{ accountId, folder, target },
      ...(gmailMessageId === undefined ? { uids: [uid] } : { uids: [], gmailMessageIds: [gmailMessageId] })
    })
  const reference = ({ folder, uid, uidValidity, gmailMessageId }: MailMessage) => ({
    ...{ accountId, folder, uid, uidValidity },
    ...(gmailMessageId !== undefined && { gmailMessageId })
  })

  test('a sync brings what the one before it hadn’t', async () => {
    mail('one')
    const first = await sync()
    mail('two')
    // Each sync goes on from the one before, so the empty third result shows that the cursor moved
    // past `two`.
    const second = await goOn(first)
    expect([first, second, await goOn(second)].map(({ messages }) => subjects(messages))).toEqual([
      ['one'],
      ['two'],
      []
    ])
  })

  test('older mail comes page by page, each message once', async () => {
    for (const subject of ['a', 'b', 'c', 'd', 'e']) mail(subject)
    const { messages, uidValidity, gmailPageToken } = await sync('INBOX', { limit: 2 })
    const seen = [...messages]
    // IMAP pages downwards from the lowest UID it has: with UIDs 4 and 5 from the first sync, the
    // next page asks for what lies before 4. Gmail follows its token instead, and `beforeUid` has
    // to be 0 there.
    let beforeUid = gmailPageToken === undefined ? Math.min(...messages.map(({ uid }) => uid)) : 0
    let token = gmailPageToken
    for (let exhausted = false; !exhausted; ) {
      const page = await backEnd.request('mail:fetch-older', {
        ...{ accountId, folder: 'INBOX', uidValidity, beforeUid, limit: 2 },
        ...(token !== undefined && { gmailPageToken: token })
      })
      // Pushed before `exhausted` is looked at, since the last page can hold messages too.
      seen.push(...page.messages)
      beforeUid = page.oldestUid
      token = page.gmailPageToken
      exhausted = page.exhausted
    }
    expect(subjects(seen)).toEqual(['a', 'b', 'c', 'd', 'e'])
  })

  test('flags are kept on the server', async () => {
    mail('x')
    const message = await onlyMessage()
    // The form of this argument decides how the request is read: a bare array means UIDs, an
    // object means Gmail ids.
    const ids = message.gmailMessageId === undefined ? [message.uid] : { gmailMessageIds: [message.gmailMessageId] }
    await backEnd.request('mail:set-flags', accountId, 'INBOX', ids, { seen: true, flagged: true })
    expect((await onlyMessage()).flags).toEqual({ seen: true, flagged: true, answered: false })
    await backEnd.request('mail:set-flags', accountId, 'INBOX', ids, { seen: false, flagged: false })
    expect((await onlyMessage()).flags).toEqual({ seen: false, flagged: false, answered: false })
  })

  test.each([
    ['archive', ['archive', 'all']],
    ['trash', ['trash']],
    ['junk', ['junk']]
  ] as const)('mail moved to "%s" is found there, and comes back', async (target, uses) => {
    mail('x')
    const message = await onlyMessage()
    await move(message, target)
    expect((await sync()).messages).toEqual([])
    // Uses the reference from before the move, which still names INBOX and the old UID.
    const content = backEnd.request('mail:inline-content', { ...reference(message), cids: [], body: true })
    // A Gmail id names the message wherever it lies.
    if (message.gmailMessageId) await expect(content).resolves.toMatchObject({ body: { text: 'Hello' } })
    else await expect(content).rejects.toThrow('This message is no longer on the server. Refresh and try again.')
    // The message is read again in its new folder, because an IMAP UID holds only within one
    // folder.
    await move(await onlyMessage(await folderFor(...uses)), 'inbox')
    expect((await onlyMessage()).subject).toBe('x')
  })

  test('files and images are taken out of their message', async () => {
    receive(email, withFiles)
    const message = await onlyMessage()
    expect(message.html).toContain(`data:image/png;base64,${PNG.toString('base64')}`)
    const file = message.attachments.find(({ inline }) => !inline)
    const open = (attachmentId = '') =>
      backEnd.request('mail:attachment', { ...reference(message), attachmentId, action: 'save' })
    expect(await open(file?.id)).toEqual({ status: 'saved', savedAs: 'notes.txt' })
    expect(saved.map(({ content }) => Buffer.from(content).toString().trim())).toEqual(['Notes'])
    await expect(open('other')).rejects.toThrow('That attachment is no longer in this message.')
    const { images } = await backEnd.request('mail:inline-content', {
      ...reference(message),
      cids: ['logo'],
      body: false
    })
    expect(images).toEqual([{ cid: 'logo', contentType: 'image/png', data: new Uint8Array(PNG) }])
  })

  test('all files of a message cost one download', async () => {
    const photo = 'x'.repeat(500_000)
    receive(email, withFiles.replace('Notes', photo))
    const message = await onlyMessage()
    const { imap, gmail } = backEnd.services
    // The spies still call the real methods. They are set after the first sync, so only downloads
    // made for attachments count, and watching both services lets the same check serve either
    // transport.
    const downloads = [imap, gmail].map((service) => vi.spyOn(service, 'fetchSource'))
    for (const { id } of message.attachments)
      await backEnd.request('mail:attachment', { ...reference(message), attachmentId: id, action: 'save' })
    // The inline image is in the attachment list as well, so two files are saved from the single
    // download.
    expect(saved.map(({ content }) => content.length)).toEqual([PNG.length, photo.length])
    expect(downloads.flatMap(({ mock }) => mock.calls)).toHaveLength(1)
  })

  test('sent mail arrives, and its copy is in Sent', async () => {
    const attachments = [{ filename: 'a.txt', contentType: 'text/plain', content: Buffer.from('Hi') }]
    const to = [{ name: 'Me', email }]
    const sent = await backEnd.request('mail:send', {
      ...{ accountId, to, cc: [], bcc: [], subject: 'Grüße', html: '<p>Hi</p>', text: 'Hi', attachments }
    })
    expect(sent).toMatchObject({ accepted: [email], rejected: [] })
    // Gmail gives the mail a Message-ID of its own.
    const { messageId, gmailMessageId } = sent
    // The account writes to itself, so the inbox holds the mail as it arrived and Sent holds the
    // copy. `onlyMessage` also fails if either folder has it twice.
    for (const folder of ['INBOX', await folderFor('sent')]) {
      expect(await onlyMessage(folder)).toMatchObject({
        ...{ subject: 'Grüße', to, ...(gmailMessageId ? { gmailMessageId } : { messageId }) },
        attachments: [{ filename: 'a.txt' }]
      })
    }
  })

  test('an invitation’s answer reaches its organizer', async () => {
    const invite = {
      ...{ uid: '1', title: 'Lunch', start: 0, end: 1, allDay: false, method: 'REQUEST', sequence: 0 },
      ...{ status: 'needs-action' as const, organizer: { email } }
    }
    // The organizer is the account's own address, so the answer lands in the inbox that the next
    // line reads. No message `x` was delivered: the answer is built from `invite`.
    await backEnd.request('mail:rsvp', { accountId, mailId: 'x', status: 'declined', invite, attendee: { email } })
    expect((await onlyMessage()).subject).toBe('Declined: Lunch')
  })

  test('an account that is removed answers no more', async () => {
    await backEnd.request('accounts:remove', accountId)
    await expect(sync()).rejects.toThrow('This account no longer exists. It may have been removed.')
  })
})
