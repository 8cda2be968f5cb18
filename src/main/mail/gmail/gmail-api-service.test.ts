import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type GmailMailbox, type GmailServer, refusal, startGmail } from '../../../../e2e/servers/gmail.ts'
import { routeNames } from '../../../../e2e/servers/names.ts'
import type { SyncResult } from '../../../bridge/mail.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { PROVIDER_PRESETS } from '../../../shared/providers.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { decodeCursor, historyCursorSchema } from './cursors.ts'
import { type GmailApiOptions, GmailApiService } from './gmail-api-service.ts'

/** A token is its owner's address here. */
let server: GmailServer
beforeAll(async () => {
  server = await startGmail((token) => (token.includes('@') ? token : undefined))
  routeNames(server.names)
})
afterAll(() => server.stop())

let number = 0
let account: MailAccount
let mailbox: GmailMailbox
let gmail: GmailApiService
let accounts: Map<string, MailAccount>
beforeEach(() => {
  number++
  const email = `user${number}@gmail.com`
  const { imap, smtp } = PROVIDER_PRESETS.gmail
  account = {
    ...{ id: `a${number}`, email, displayName: 'Ann', provider: 'gmail', imap, smtp, username: email },
    ...{ authType: 'oauth2', mailTransport: 'gmail-api', createdAt: 0 }
  }
  accounts = new Map([[account.id, account]])
  mailbox = server.mailbox(email)
  gmail = service()
  server.requests.length = 0
  server.interceptors.length = 0
})

const service = (options: GmailApiOptions = {}) =>
  new GmailApiService(
    {
      get(id) {
        const found = accounts.get(id)
        if (!found) throw new UserFacingError('This account no longer exists.')
        return found
      },
      getCredentials: async (id) => ({ accessToken: accounts.get(id)?.email ?? '' })
    },
    options
  )

const credential = () => ({ accessToken: account.email })
const mail = (subject: string, more = '') =>
  `From: bob@mail.test\r\nTo: ${account.email}\r\nMessage-ID: <${subject}@mail.test>\r\nSubject: ${subject}\r\n${more}\r\nHello`
const subjects = ({ messages }: Pick<SyncResult, 'messages'>) => messages.map(({ subject }) => subject)
const sync = (folder = 'INBOX', more: object = {}) => gmail.sync({ accountId: account.id, folder, ...more })
const older = (folder: string, gmailPageToken: string | undefined, more: object = {}) =>
  gmail.fetchOlder({
    ...{ accountId: account.id, folder, uidValidity: 0, beforeUid: 0 },
    ...(gmailPageToken !== undefined && { gmailPageToken }),
    ...more
  })
const goOn = ({ folder, gmailHistoryId }: SyncResult, more: object = {}) => sync(folder, { gmailHistoryId, ...more })
const asked = (pattern: RegExp) => server.requests.filter((request) => pattern.test(request)).length

test('a folder is listed once and followed from then on', async () => {
  const label = mailbox.createLabel('Work')
  const first = mailbox.add(mail('first', 'Date: Thu, 1 Jan 2026 10:00:00 +0000\r\n'), {
    labels: ['INBOX', 'STARRED', 'CATEGORY_PROMOTIONS'],
    receivedAt: Date.UTC(2026, 0, 2)
  })
  const listed = await sync()
  expect(listed).toMatchObject({ reset: false, gmailPageToken: '', uidValidity: 0, highestUid: 0 })
  expect(listed).not.toHaveProperty('gmailHasMoreChanges')
  expect(listed.messages).toMatchObject([
    {
      id: `${account.id}:INBOX:gmail:${first}`,
      subject: 'first',
      date: Date.UTC(2026, 0, 1, 10),
      receivedAt: Date.UTC(2026, 0, 2),
      category: 'promotions',
      flags: { seen: true, flagged: true, answered: false },
      gmailMessageId: first,
      gmailThreadId: first,
      gmailLabelIds: ['INBOX', 'STARRED', 'CATEGORY_PROMOTIONS']
    }
  ])

  const second = mailbox.add(mail('second'))
  const third = mailbox.add(mail('third'))
  mailbox.delete(third)
  mailbox.changeLabels(first, { addLabelIds: ['UNREAD', label] })
  server.requests.length = 0
  const changed = await goOn(listed)
  expect(subjects(changed)).toEqual(['second'])
  expect(changed).toMatchObject({ gmailHasMoreChanges: false, gmailDeletedMessageIds: [third] })
  expect(changed).not.toHaveProperty('gmailPageToken')
  expect(changed.gmailLabelUpdates?.find(({ gmailMessageId }) => gmailMessageId === first)).toMatchObject({
    flags: { seen: false, flagged: true }
  })
  expect(asked(/format=raw/)).toBe(1)

  const inLabel = await sync(label)
  mailbox.changeLabels(second, { addLabelIds: [label] })
  expect([subjects(inLabel), subjects(await goOn(inLabel))]).toEqual([['first'], ['second']])
  expect(subjects(await goOn(changed))).toEqual([])
})

test('mail that is thrown away elsewhere leaves its folders, and comes back to them', async () => {
  const label = mailbox.createLabel('Work')
  const id = mailbox.add(mail('tax'), { labels: [label] })
  const listed = await sync(label)
  mailbox.changeLabels(id, { addLabelIds: ['TRASH'] })
  const trashed = await goOn(listed)
  expect([subjects(trashed), trashed.gmailLabelUpdates?.[0]?.gmailLabelIds]).toEqual([[], [label, 'TRASH']])
  expect(subjects(await sync('TRASH'))).toEqual(['tax'])
  mailbox.changeLabels(id, { removeLabelIds: ['TRASH'] })
  expect(subjects(await goOn(trashed))).toEqual(['tax'])
})

test('many changes come in steps, and a history that is lost starts the folder over', async () => {
  gmail = service({ limits: { maxIncremental: 2 } })
  const listed = await sync()
  for (const subject of ['a', 'b', 'c']) mailbox.add(mail(subject))
  const step = await goOn(listed)
  expect([subjects(step), step.gmailHasMoreChanges]).toEqual([['a', 'b'], true])
  const done = await goOn(step)
  expect([subjects(done), done.gmailHasMoreChanges, asked(/history/)]).toEqual([['c'], false, 1])

  mailbox.forgetHistory()
  expect(await goOn(done)).toMatchObject({ reset: true, gmailPageToken: '', messages: { length: 3 } })
  expect(await sync('STARRED', { gmailHistoryId: done.gmailHistoryId })).toMatchObject({ reset: true })
})

test('a history page that is no longer given out starts the folder over; other failures don’t', async () => {
  const listed = await sync()
  for (let count = 0; count <= 100; count++) mailbox.add(mail(`m${count}`), { labels: ['SENT'] })
  const page = await goOn(listed)
  expect(page.gmailHasMoreChanges).toBe(true)
  const pending = ({ gmailHistoryId }: SyncResult) =>
    decodeCursor('history', gmailHistoryId, historyCursorSchema)?.pendingIds.length
  let current = page
  while (pending(current)) current = await goOn(current)
  server.interceptors[0] = (_request, path) => (path === '/history' ? refusal(400) : undefined)
  expect(await goOn(current)).toMatchObject({ reset: true })
  await expect(goOn(listed)).rejects.toThrow('Syncing Gmail failed. Please try again.')
})

test('what can’t be read is left out and doesn’t stop its folder', async () => {
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warning.mockRestore())
  const listed = await sync()
  const big = mailbox.add(mail('big'), { sizeEstimate: 41_943_041 })
  const bigger = mailbox.add(mail('bigger'))
  const chat = mailbox.add('', {})
  const gone = mailbox.add(mail('gone'))
  mailbox.add(mail('good'))
  server.interceptors[0] = (request) => {
    if (request.url.includes(`${gone}?format=raw`)) mailbox.delete(gone)
    // Far more than its estimate said.
    const announced = { headers: { 'Content-Length': '60000000' } }
    return request.url.includes(`${bigger}?format=raw`) ? new Response('{', announced) : undefined
  }
  const result = await goOn(listed)
  expect([subjects(result), result.gmailHasMoreChanges]).toEqual([['good'], false])
  const updated = result.gmailLabelUpdates?.map(({ gmailMessageId }) => gmailMessageId)
  expect(updated).toEqual(expect.arrayContaining([big, bigger, chat]))
  expect([updated?.includes(gone), result.gmailDeletedMessageIds]).toEqual([false, [gone]])
  expect(warning.mock.calls.map(([line]) => line).sort()).toEqual([
    expect.stringContaining(`leaving message ${bigger} out of "INBOX"`),
    expect.stringContaining(`leaving message ${chat} out of "INBOX"`)
  ])
})

test('older mail comes page by page, also what the budget of the first one left', async () => {
  gmail = service({ limits: { byteBudget: 1 } })
  for (const [index, subject] of ['a', 'b', 'c'].entries()) mailbox.add(mail(subject), { receivedAt: index * 1000 })
  const listed = await sync('INBOX', { limit: 2 })
  expect([subjects(listed), listed.gmailPageToken]).toEqual([['c'], expect.stringMatching(/^gmail-page:/)])
  const next = await older('INBOX', listed.gmailPageToken)
  const last = await older('INBOX', next.gmailPageToken)
  expect([subjects(next), next.exhausted, subjects(last), last.exhausted]).toEqual([['b'], false, ['a'], true])
  expect(last).not.toHaveProperty('gmailPageToken')

  const startAgain = { messages: [], exhausted: false, reset: true }
  expect(await older('INBOX', next.gmailPageToken, { dateRange: { since: 1 } })).toMatchObject(startAgain)
  expect(await older('SENT', next.gmailPageToken)).toMatchObject(startAgain)
  server.interceptors[0] = () => refusal(400)
  expect(await older('INBOX', next.gmailPageToken)).toMatchObject(startAgain)
  await expect(older('INBOX', undefined)).rejects.toThrow('Loading older Gmail messages failed.')
})

test('a date range goes by the Date header, its end not included', async () => {
  const dated = (date: string) => mail(date, `Date: ${date}\r\n`)
  for (const day of ['1 Jan', '2 Jan', '3 Jan']) mailbox.add(dated(`${day} 2026 00:00:00 +0000`))
  const dateRange = { since: Date.UTC(2026, 0, 2), before: Date.UTC(2026, 0, 3) }
  expect(subjects(await older('INBOX', undefined, { dateRange }))).toEqual(['2 Jan 2026 00:00:00 +0000'])
})

test('a new mailbox begins without a backlog', async () => {
  const before = 1_700_000_000_500
  const times = [before - 10_000, before - 100, before, before + 10_000]
  const ids = times.map((receivedAt) => mailbox.add(mail('x'), { receivedAt }))
  const elsewhere = mailbox.add(mail('y'), { receivedAt: 0, labels: ['UNREAD'] })
  await sync('INBOX', { markReadBefore: before })
  const unread = [...ids, elsewhere].map((id) => mailbox.messages.get(id)?.labels.has('UNREAD'))
  expect(unread).toEqual([false, false, true, true, true])
})

test('labels that the page asks about are read again', async () => {
  const [kept, deleted] = [mailbox.add(mail('a')), mailbox.add(mail('b'))]
  const listed = await sync()
  mailbox.delete(deleted)
  const result = await goOn(listed, { reconcileGmailMessageIds: [kept, deleted, kept] })
  expect(result.gmailLabelUpdates?.map(({ gmailMessageId }) => gmailMessageId)).toEqual([kept])
  expect(result.gmailDeletedMessageIds).toEqual([deleted])
})

test('a message without an id gets one that is the same in every folder', async () => {
  const id = mailbox.add('Subject: x\r\n\r\nHello', { labels: ['INBOX', 'STARRED'] })
  const [inbox, starred] = [await sync(), await sync('STARRED')]
  const expected = { messageId: `<gmail-${id}@pelliwick.invalid>`, threadId: `<gmail-${id}@pelliwick.invalid>` }
  expect([inbox.messages[0], starred.messages[0]]).toMatchObject([expected, expected])
})

test('folders are the labels that people know', async () => {
  const label = mailbox.createLabel('Work/Tax')
  const folders = await gmail.listFolders(account.id)
  expect(folders.map(({ path, specialUse }) => `${path} ${specialUse}`)).toEqual([
    ...['INBOX inbox', 'SENT sent', 'DRAFT drafts', 'TRASH trash', 'SPAM junk', 'STARRED flagged'],
    ...[`${label} undefined`, 'ALL_MAIL all']
  ])
  expect(folders.find(({ path }) => path === label)?.name).toBe('Work/Tax')
})

test.each([
  ['INBOX', ['INBOX', 'UNREAD'], 'archive', ['UNREAD'], 'modify'],
  ['INBOX', ['INBOX'], 'junk', ['SPAM'], 'modify'],
  ['INBOX', ['INBOX'], { path: 'STARRED' }, ['INBOX', 'STARRED'], 'modify'],
  ['TRASH', ['TRASH'], 'inbox', ['INBOX'], 'untrash modify'],
  ['SPAM', ['SPAM'], 'inbox', ['INBOX'], 'modify'],
  ['Label_1', ['Label_1'], 'inbox', ['INBOX'], 'modify'],
  ['Label_1', ['Label_1', 'INBOX'], 'archive', ['Label_1'], 'modify'],
  ['Label_1', ['Label_1'], { path: 'Label_2' }, ['Label_2'], 'modify'],
  ['Label_1', ['Label_1'], 'trash', ['Label_1', 'TRASH'], 'trash']
] as const)('moving from %s with %j to %j leaves %j', async (folder, labels, target, after, actions) => {
  mailbox.createLabel('One')
  mailbox.createLabel('Two')
  const id = mailbox.add(mail('x'), { labels })
  await gmail.move({ accountId: account.id, folder, uids: [], gmailMessageIds: [id, id], target })
  expect([...(mailbox.messages.get(id)?.labels ?? [])].sort()).toEqual(after)
  const posts = server.requests.filter((request) => request.startsWith('POST'))
  expect(posts.map((request) => request.split('/').at(-1)).join(' ')).toBe(actions)
})

test('moves that Gmail doesn’t know are refused before anything changes', async () => {
  const draft = mailbox.add(mail('x'), { labels: ['DRAFT'] })
  const move = (folder: string, target: 'inbox' | { path: string }, id = draft) =>
    gmail.move({ accountId: account.id, folder, uids: [], gmailMessageIds: [id], target })
  await expect(move('DRAFT', 'inbox')).rejects.toThrow('Gmail drafts cannot be moved to another folder.')
  await expect(move('ALL_MAIL', 'inbox')).rejects.toThrow('Gmail drafts cannot be moved to another folder.')
  await expect(move('INBOX', { path: 'SENT' })).rejects.toThrow('Gmail manages Sent and Drafts automatically.')
  await expect(move('INBOX', { path: 'Label_9' })).rejects.toThrow('That folder no longer exists on this account.')
  await expect(move('INBOX', 'inbox', '../labels')).rejects.toThrow('Google returned an invalid mail response.')
  expect(asked(/^POST/)).toBe(0)
})

test('flags are labels, changed a thousand messages at a time', async () => {
  const id = mailbox.add(mail('x'))
  const ids = [id, ...Array.from({ length: 2499 }, (_, index) => `f${index}`)]
  await gmail.setFlags(account.id, 'INBOX', ids, { answered: true })
  expect(server.requests).toEqual([])
  await gmail.setFlags(account.id, 'INBOX', ids, { seen: true, flagged: true })
  expect([asked(/batchModify/), mailbox.messages.get(id)?.labels]).toEqual([3, new Set(['INBOX', 'STARRED'])])
})

const outgoing = {
  ...{ to: [{ email: 'bob@gmail.com' }], cc: [], bcc: [{ email: 'eve@gmail.com' }] },
  ...{ subject: 'Hi', html: '', text: 'Hello', attachments: [] }
}

test.each([10, 6_000_000])('mail with %i bytes attached is sent, the hidden recipient hidden', async (size) => {
  const [bob, eve] = ['bob@gmail.com', 'eve@gmail.com'].map((email) => server.mailbox(email))
  const attachments = [{ filename: 'a.bin', contentType: 'application/pdf', content: new Uint8Array(size) }]
  const { result, raw } = await gmail.send(account, credential(), { ...outgoing, attachments, gmailThreadId: 'f1' })
  const copy = mailbox.messages.get(result.gmailMessageId ?? '')
  expect([copy?.threadId, copy?.labels]).toEqual(['f1', new Set(['SENT'])])
  expect(copy?.source.equals(raw)).toBe(true)
  expect(result).toMatchObject({ accepted: ['bob@gmail.com', 'eve@gmail.com'], rejected: [] })
  for (const received of [bob, eve].map((each) => [...(each?.messages.values() ?? [])].at(-1)?.source.toString())) {
    expect(received).toContain(result.messageId)
    expect(received).not.toContain('Bcc')
  }
  expect(asked(/uploadType=multipart/)).toBe(size > 5_000_000 ? 1 : 0)
})

test.each([
  [() => refusal(503), 'Google did not confirm whether this message was sent.'],
  [() => Response.json({}), 'Google did not confirm whether this message was sent.'],
  [() => new Response('<html>'), 'Google did not confirm whether this message was sent.'],
  [() => refusal(400), 'Sending the Gmail message failed. Please try again.'],
  [() => refusal(413), 'This message is too large for your mail server.'],
  [() => refusal(403, 'domainPolicy'), 'Your Google Workspace policy blocks this Gmail action.']
])('a send that went wrong tells whether it may be out (%#)', async (answer, message) => {
  server.interceptors[0] = answer
  await expect(gmail.send(account, credential(), outgoing)).rejects.toThrow(message)
})

test('an invitation is answered to its organizer', async () => {
  const bob = server.mailbox('bob@gmail.com')
  const invite = {
    ...{ uid: '1', title: 'Lunch', start: 0, end: 1, allDay: false, method: 'REQUEST', sequence: 0 },
    status: 'needs-action' as const,
    organizer: { email: 'bob@gmail.com' }
  }
  await gmail.sendInviteReply(account, credential(), invite, 'accepted')
  expect([...bob.messages.values()].at(-1)?.source.toString()).toContain('Subject: Accepted: Lunch')
})

test('one message is downloaded whole, unless it is gone, too large or no longer wanted', async () => {
  const source = mail('x')
  const id = mailbox.add(source)
  const fetchSource = (folder: string, maxBytes: number, signal?: AbortSignal) =>
    gmail.fetchSource({ accountId: account.id, folder, uid: 0, uidValidity: 0, gmailMessageId: id }, maxBytes, signal)
  expect(Buffer.from(await fetchSource('INBOX', 1000)).toString()).toBe(source)
  await expect(fetchSource('STARRED', 1000)).rejects.toThrow('This message is no longer on the server.')
  await expect(fetchSource('INBOX', 10)).rejects.toThrow("so its attachments can't be opened here.")
  const controller = new AbortController()
  server.interceptors[0] = () => {
    controller.abort()
    return undefined
  }
  await expect(fetchSource('INBOX', 1000, controller.signal)).rejects.toThrow('This mail operation was cancelled.')
})

test('a sign-in must be the account’s own, and a rejected one says so', async () => {
  await gmail.verify(account, credential())
  await expect(gmail.verify(account, { accessToken: 'eve@gmail.com' })).rejects.toThrow(
    'Google signed in to a different email account.'
  )
  const rejected = 'Gmail authorization was rejected. Reconnect the account and allow Gmail access.'
  await expect(gmail.verify(account, { accessToken: 'old' })).rejects.toThrow(rejected)
  await expect(gmail.verify(account, 'password')).rejects.toThrow(rejected)
})

test('a reconnect ends what was asked for before, a removal everything', async () => {
  const reached = Promise.withResolvers<void>()
  server.interceptors[0] = () => {
    reached.resolve()
    return new Promise(() => {})
  }
  const before = [sync(), sync()].map((work) => work.catch((error: Error) => error.message))
  await reached.promise
  server.interceptors.length = 0
  await gmail.disconnect(account.id)
  const after = sync()
  const cancelled = 'This mail operation was cancelled. Please try again.'
  expect(await Promise.all(before)).toEqual([cancelled, cancelled])
  expect((await after).messages).toEqual([])

  const queued = [sync(), gmail.send(account, credential(), outgoing)].map((work) =>
    work.catch((error: Error) => error.message)
  )
  const requests = server.requests.length
  await gmail.removeAccount(account.id)
  expect(await Promise.all(queued)).toEqual(['This account was removed.', 'This account was removed.'])
  expect(server.requests.length).toBe(requests)
})

test('a message that is on its way is never called cancelled', async () => {
  server.interceptors[0] = async () => {
    await gmail.disconnect(account.id)
    return new Promise<Response>(() => {})
  }
  await expect(gmail.send(account, credential(), outgoing)).rejects.toThrow('Google did not confirm')
})
