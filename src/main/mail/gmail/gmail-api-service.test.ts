/*
 * Runs GmailApiService against a local Gmail server and checks syncing, older mail, moves, flags,
 * sending and account changes. Each test gets its own account, mailbox and service, while the
 * server is shared, so its request log and interceptors are emptied in between. Tests change the
 * mailbox directly, as another mail client would, and hand the cursor of one result to the next
 * call. An interceptor that returns a response replaces the server's answer; with undefined the
 * request goes its usual way.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type GmailMailbox, type GmailServer, refusal, startGmail } from '../../../../e2e/servers/gmail.ts'
import { routeNames } from '../../../../e2e/servers/names.ts'
import { freePort } from '../../../../e2e/servers/ports.ts'
import type { SyncResult } from '../../../bridge/mail.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { PROVIDER_PRESETS } from '../../../shared/providers.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { type GmailApiOptions, GmailApiService } from './gmail-api-service.ts'

/** A token is its owner's address here. */
let server: GmailServer
beforeAll(async () => {
  // Whatever has no @ is refused as a token, which the sign-in test needs for its rejected one.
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
  // Counts up over the whole run, so that no test finds the mailbox of an earlier one under its
  // address.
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

/**
 * The helpers below read the gmail variable when they are called, so a test can assign a service
 * with other limits and they will use it.
 */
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
/**
 * The extra text has to be whole header lines that end in CRLF; the blank line before the body is
 * added here.
 */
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
/**
 * Continues from the cursor of an earlier result. Used twice with the same result, it reads the
 * same stretch of history again, which the tests of failures rely on.
 */
const goOn = ({ folder, gmailHistoryId }: SyncResult, more: object = {}) => sync(folder, { gmailHistoryId, ...more })
/**
 * Counts since the log was last emptied, not since the last call.
 */
const asked = (pattern: RegExp) => server.requests.filter((request) => pattern.test(request)).length

test('a folder is listed once and followed from then on', async () => {
  const label = mailbox.createLabel('Work')
  // The Date header lies a day before the time of receipt, so that the two can't be mixed up
  // unnoticed in the result.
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
  // Added and deleted between two syncs, so the history tells of both. It has to come out as
  // deleted, not as a message.
  mailbox.delete(third)
  mailbox.changeLabels(first, { addLabelIds: ['UNREAD', label] })
  server.requests.length = 0
  const changed = await goOn(listed)
  expect(subjects(changed)).toEqual(['second'])
  expect(changed).toMatchObject({ gmailHasMoreChanges: false, gmailDeletedMessageIds: [third] })
  expect(changed).not.toHaveProperty('gmailPageToken')
  expect(changed.gmailLabelChanges).toEqual([
    { gmailMessageId: first, addLabelIds: ['UNREAD', label], removeLabelIds: [] }
  ])
  // Only the source of the second message is read. The first isn't asked for at all, as its label
  // change is taken from the history.
  expect([asked(/format=raw/), asked(new RegExp(first))]).toEqual([1, 0])

  const inLabel = await sync(label)
  // The second message is not new, but it enters this folder by its label and so has to be
  // downloaded for it.
  mailbox.changeLabels(second, { addLabelIds: [label] })
  expect([subjects(inLabel), subjects(await goOn(inLabel))]).toEqual([['first'], ['second']])
  // For the inbox the same change is one of labels only, as the message was there before.
  expect(subjects(await goOn(changed))).toEqual([])
})

test('mail that is thrown away elsewhere leaves its folders, and comes back to them', async () => {
  const label = mailbox.createLabel('Work')
  const id = mailbox.add(mail('tax'), { labels: [label] })
  const listed = await sync(label)
  // The message keeps its own label. TRASH alone takes it out of that label's folder.
  mailbox.changeLabels(id, { addLabelIds: ['TRASH'] })
  const trashed = await goOn(listed)
  expect([subjects(trashed), trashed.gmailLabelChanges?.[0]?.addLabelIds]).toEqual([[], ['TRASH']])
  expect(subjects(await sync('TRASH'))).toEqual(['tax'])
  mailbox.changeLabels(id, { removeLabelIds: ['TRASH'] })
  // The label was there all along, so losing TRASH must count as entering the folder again.
  expect(subjects(await goOn(trashed))).toEqual(['tax'])
})

test('many changes come in steps, and a history that is lost starts the folder over', async () => {
  // At most two new messages come in a step. Of three, c and b arrive first, and a waits in the
  // cursor for the next one.
  gmail = service({ limits: { maxIncremental: 2 } })
  const listed = await sync()
  for (const subject of ['a', 'b', 'c']) mailbox.add(mail(subject))
  const step = await goOn(listed)
  expect([subjects(step), step.gmailHasMoreChanges]).toEqual([['c', 'b'], true])
  const done = await goOn(step)
  expect([subjects(done), done.gmailHasMoreChanges]).toEqual([['a'], false])

  mailbox.forgetHistory()
  // The position in the cursor is unknown now, so the folder is listed afresh and brings all three
  // messages, not just new ones.
  expect(await goOn(done)).toMatchObject({ reset: true, gmailPageToken: '', messages: { length: 3 } })
  // This cursor was made for the inbox, so another folder can't go on from it.
  expect(await sync('STARRED', { gmailHistoryId: done.gmailHistoryId })).toMatchObject({ reset: true })
})

test('a history page that is no longer given out starts the folder over; other failures don’t', async () => {
  const listed = await sync()
  // Counts from 0 to 500, which makes 501 messages: one more than a history page holds, so a
  // second page has to be asked for. They are in SENT and leave the inbox nothing to download.
  for (let count = 0; count <= 500; count++) mailbox.add(mail(`m${count}`), { labels: ['SENT'] })
  server.interceptors[0] = ({ url }, path) =>
    path === '/history' && url.includes('pageToken') ? refusal(400) : undefined
  expect(await goOn(listed)).toMatchObject({ reset: true })
  // Now the first page is refused, too. No page token was sent there that could be outdated, so
  // the error has to surface instead of starting the folder over.
  server.interceptors[0] = (_request, path) => (path === '/history' ? refusal(400) : undefined)
  await expect(goOn(listed)).rejects.toThrow('Syncing Gmail failed. Please try again.')
})

test('new mail comes before 600 that were put into the inbox, also while those use the quota', async () => {
  // Without labels these are in no folder yet. They get into the inbox later by a change of
  // labels, which ranks them behind new mail.
  const ids = Array.from({ length: 600 }, (_, index) => mailbox.add(mail(`m${index}`), { labels: [] }))
  const listed = await sync()
  for (const id of ids) mailbox.changeLabels(id, { addLabelIds: ['INBOX'] })
  mailbox.add(mail('new'))
  let step = await goOn(listed)
  // The 600 changes and one new message take two history pages of up to 500 records. All label
  // changes are reported at once, but only the new message is downloaded in this step.
  expect([subjects(step), step.gmailLabelChanges?.length, asked(/history/)]).toEqual([['new'], 600, 2])

  while (step.gmailHasMoreChanges) step = await goOn(step)
  // The loop ends when more downloads would use units that are kept free, not when all 600 are
  // there. The result then says how long to wait.
  expect(step.resumeInMs).toBeGreaterThan(0)
  mailbox.add(mail('newer'))
  // Others still wait for the quota, but new mail in the inbox may use the units that were kept
  // free.
  expect(subjects(await goOn(step))).toEqual(['newer'])
})

test('a cursor that an earlier version left in the middle of the history comes to its end', async () => {
  const [starred, waiting] = [mailbox.add(mail('starred')), mailbox.add(mail('waiting'))]
  mailbox.changeLabels(starred, { addLabelIds: ['STARRED'] })
  mailbox.add(mail('on the next page'))
  // The schema knows neither nextHistoryId, pageToken, pendingIds nor labelOnlyIds, so parsing
  // drops them and the history is read again from 1001.
  const cursor = {
    ...{ v: 1, accountId: account.id, folder: 'INBOX', historyId: '1001', nextHistoryId: '1004' },
    ...{ pageToken: '2', pendingIds: [waiting, starred], labelOnlyIds: [starred] }
  }
  const gmailHistoryId = `gmail-history:${Buffer.from(JSON.stringify(cursor)).toString('base64url')}`
  const result = await sync('INBOX', { gmailHistoryId })
  // Both messages are found anew in the history, without the dropped pendingIds. The starred one
  // isn't downloaded, as only its labels changed after that position.
  expect(subjects(result)).toEqual(['on the next page', 'waiting'])
  expect(result).toMatchObject({
    reset: false,
    gmailHasMoreChanges: false,
    gmailLabelChanges: [{ gmailMessageId: starred }]
  })
})

test('what can’t be read is left out and doesn’t stop its folder', async () => {
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warning.mockRestore())
  const listed = await sync()
  // One byte more than 40 MiB (41,943,040). Its estimate already rules it out, so its source isn't
  // requested.
  const big = mailbox.add(mail('big'), { sizeEstimate: 41_943_041 })
  const bigger = mailbox.add(mail('bigger'))
  const chat = mailbox.add('', {})
  const gone = mailbox.add(mail('gone'))
  mailbox.add(mail('good'))
  server.interceptors[0] = (request) => {
    // Deleted only when its source is requested, after the look at its metadata has succeeded. The
    // download has to notice this itself.
    if (request.url.includes(`${gone}?format=raw`)) mailbox.delete(gone)
    // Far more than its estimate said.
    const announced = { headers: { 'Content-Length': '60000000' } }
    // The body is tiny, but the announced length is beyond what is accepted. Only this message may
    // fail by it, not the whole step.
    return request.url.includes(`${bigger}?format=raw`) ? new Response('{', announced) : undefined
  }
  const result = await goOn(listed)
  expect([subjects(result), result.gmailHasMoreChanges]).toEqual([['good'], false])
  const updated = result.gmailLabelUpdates?.map(({ gmailMessageId }) => gmailMessageId)
  // Their metadata could be read, so their labels are reported even though the messages are left
  // out. For the deleted one the update is taken back.
  expect(updated).toEqual(expect.arrayContaining([big, bigger, chat]))
  expect([updated?.includes(gone), result.gmailDeletedMessageIds]).toEqual([false, [gone]])
  // Sorted, as downloads side by side may end in either order. The one with the large estimate is
  // missing here because it is passed over without a warning.
  expect(warning.mock.calls.map(([line]) => line).sort()).toEqual([
    expect.stringContaining(`leaving message ${bigger} out of "INBOX"`),
    expect.stringContaining(`leaving message ${chat} out of "INBOX"`)
  ])
})

/** A refusal that asks to be tried again at once. */
const busy = (status: number, reason: string) => {
  // Without a wait between the attempts, retries don't slow the tests down.
  const response = refusal(status, reason)
  response.headers.set('Retry-After', '0')
  return response
}

test.each([400, 403, 500])('a message refused with %i is passed over, even the only new one', async (status) => {
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => warning.mockRestore())
  mailbox.add(mail('good'))
  const bad = [mailbox.add(mail('bad'))]
  // Looks into the array at each request, so the message that is pushed later is refused as well.
  server.interceptors[0] = ({ url }) =>
    bad.some((id) => url.includes(`${id}?format=raw`)) ? busy(status, 'other') : undefined
  const listed = await sync()
  bad.push(mailbox.add(mail('worse')))
  const next = await goOn(listed)
  // The second step has nothing but the refused message. It must succeed all the same and leave
  // nothing pending, or the folder would be stuck there.
  expect([subjects(listed), subjects(next), next.gmailHasMoreChanges]).toEqual([['good'], [], false])
  // One for each refused message: the second sync doesn't come back to the first of them.
  expect(warning).toHaveBeenCalledTimes(2)
})

test.each([
  ['an outage that begins after the first message', 503, 'backendError', 1],
  ['a quota that is used up', 403, 'dailyLimitExceeded', 0]
])('%s loses no mail', async (_what, status, reason, given) => {
  const listed = await sync()
  for (const subject of ['a', 'b']) mailbox.add(mail(subject))
  let sources = 0
  // Only requests for sources are counted, and the count is compared before it goes up. With 1
  // given, the first (0) passes and the second (1) is refused; with 0 none passes.
  server.interceptors[0] = ({ url }) =>
    url.includes('format=raw') && sources++ >= given ? busy(status, reason) : undefined
  await expect(goOn(listed)).rejects.toThrow()
  server.interceptors.length = 0
  // The failed step returned no cursor, so the old one is used again and still covers both
  // messages, including one that had come through before the outage.
  expect(subjects(await goOn(listed))).toEqual(['b', 'a'])
})

test('older mail that nobody waits for leaves the quota and the queue to others', async () => {
  for (let count = 0; count < 200; count++) mailbox.add(mail(`m${count}`))
  let token = (await sync('INBOX', { limit: 1 })).gmailPageToken
  const next = async (more: object) => {
    const page = await older('INBOX', token, more)
    // If a page brings no token, the old one stays, so that the next call tries the same place
    // again.
    token = page.gmailPageToken ?? token
    // Either the number of messages or the flag of a postponed page, hence the true among the
    // numbers below.
    return page.postponed ?? page.messages.length
  }
  // The request for folders waits behind the idle page, which gives way after its first group of
  // downloads instead of going on to 25.
  const [overtaken] = await Promise.all([next({ idle: true }), gmail.listFolders(account.id)])
  expect(overtaken).toBe(4)
  const pages = []
  for (let count = 0; count < 4; count++) pages.push(await next({ idle: true }))
  // The 4 from before, 25 and 21 make up one listing of 50 ids. A page isn't filled up from the
  // next listing, so the third number is 25 again. After that the quota has no room for idle work.
  expect(pages).toEqual([25, 21, 25, true])
  // The user gets what there is room for, at once.
  expect(await next({})).toBe(24)
})

test('older mail comes page by page, also what the budget of the first one left', async () => {
  // Any message exceeds a budget of one byte. The first of a call is let through regardless, so
  // each call brings exactly one.
  gmail = service({ limits: { byteBudget: 1 } })
  for (const [index, subject] of ['a', 'b', 'c'].entries()) mailbox.add(mail(subject), { receivedAt: index * 1000 })
  // Two are listed, c and b. The budget ends after c, so the token carries b as pending and the
  // way to the listing with a.
  const listed = await sync('INBOX', { limit: 2 })
  expect([subjects(listed), listed.gmailPageToken]).toEqual([['c'], expect.stringMatching(/^gmail-page:/)])
  const next = await older('INBOX', listed.gmailPageToken)
  const last = await older('INBOX', next.gmailPageToken)
  // After b no ids are pending, but there is still a token for the next listing, so the walk isn't
  // exhausted until a has come.
  expect([subjects(next), next.exhausted, subjects(last), last.exhausted]).toEqual([['b'], false, ['a'], true])
  expect(last).not.toHaveProperty('gmailPageToken')

  const startAgain = { messages: [], exhausted: false, reset: true }
  // The token belongs to a walk without a date range. Going on with another range, or in another
  // folder below, would leave gaps, so both start again.
  expect(await older('INBOX', next.gmailPageToken, { dateRange: { since: 1 } })).toMatchObject(startAgain)
  expect(await older('SENT', next.gmailPageToken)).toMatchObject(startAgain)
  server.interceptors[0] = () => refusal(400)
  // This cursor has no pending ids, so it needs a listing and meets the refusal.
  expect(await older('INBOX', next.gmailPageToken)).toMatchObject(startAgain)
  // Without a token there is no walk to start again, so the same refusal is an error.
  await expect(older('INBOX', undefined)).rejects.toThrow('Loading older Gmail messages failed.')
})

test('a date range goes by the Date header, its end not included', async () => {
  const dated = (date: string) => mail(date, `Date: ${date}\r\n`)
  for (const day of ['1 Jan', '2 Jan', '3 Jan']) mailbox.add(dated(`${day} 2026 00:00:00 +0000`))
  const dateRange = { since: Date.UTC(2026, 0, 2), before: Date.UTC(2026, 0, 3) }
  // 1 Jan lies before the range, and 3 Jan is equal to its end and therefore out as well.
  expect(subjects(await older('INBOX', undefined, { dateRange }))).toEqual(['2 Jan 2026 00:00:00 +0000'])
})

test('a new mailbox begins without a backlog', async () => {
  // The half second is on purpose: 100 ms earlier is still the same second, so a comparison in
  // whole seconds would get that message wrong.
  const before = 1_700_000_000_500
  const times = [before - 10_000, before - 100, before, before + 10_000]
  const ids = times.map((receivedAt) => mailbox.add(mail('x'), { receivedAt }))
  // Old enough, but not in the inbox, so it has to stay unread.
  const elsewhere = mailbox.add(mail('y'), { receivedAt: 0, labels: ['UNREAD'] })
  await sync('INBOX', { markReadBefore: before })
  const unread = [...ids, elsewhere].map((id) => mailbox.messages.get(id)?.labels.has('UNREAD'))
  // Only mail from before the given moment is marked as read. The message received at that very
  // moment stays unread.
  expect(unread).toEqual([false, false, true, true, true])
})

test('labels that the page asks about are read again', async () => {
  const [kept, deleted] = [mailbox.add(mail('a')), mailbox.add(mail('b'))]
  const listed = await sync()
  mailbox.delete(deleted)
  // One id is asked about twice and must be updated once. The deleted one is known from the
  // history as well and must also be named once.
  const result = await goOn(listed, { reconcileGmailMessageIds: [kept, deleted, kept] })
  expect(result.gmailLabelUpdates?.map(({ gmailMessageId }) => gmailMessageId)).toEqual([kept])
  expect(result.gmailDeletedMessageIds).toEqual([deleted])
})

test('a message without an id gets one that is the same in every folder', async () => {
  const id = mailbox.add('Subject: x\r\n\r\nHello', { labels: ['INBOX', 'STARRED'] })
  const [inbox, starred] = [await sync(), await sync('STARRED')]
  // Made from Gmail's id without the folder, so that both copies are recognized as one message and
  // fall into one conversation.
  const expected = { messageId: `<gmail-${id}@pelliwick.invalid>`, threadId: `<gmail-${id}@pelliwick.invalid>` }
  expect([inbox.messages[0], starred.messages[0]]).toMatchObject([expected, expected])
})

test('folders are the labels that people know', async () => {
  const label = mailbox.createLabel('Work/Tax')
  const folders = await gmail.listFolders(account.id)
  // The path is the label's id. An ordinary label has no special use, which the template prints as
  // the word undefined.
  expect(folders.map(({ path, specialUse }) => `${path} ${specialUse}`)).toEqual([
    ...['INBOX inbox', 'SENT sent', 'DRAFT drafts', 'TRASH trash', 'SPAM junk', 'STARRED flagged'],
    ...[`${label} undefined`, 'ALL_MAIL all']
  ])
  expect(folders.find(({ path }) => path === label)?.name).toBe('Work/Tax')
})

// Each row has the folder, the labels before, the target and the labels after, in sorted order.
// Moving between labels swaps them, while a move to the trash keeps the label and takes only INBOX
// away.
test.each([
  ['INBOX', ['INBOX', 'UNREAD'], 'archive', ['UNREAD']],
  ['INBOX', ['INBOX'], 'junk', ['SPAM']],
  ['INBOX', ['INBOX'], { path: 'STARRED' }, ['INBOX', 'STARRED']],
  ['TRASH', ['TRASH'], 'inbox', ['INBOX']],
  ['SPAM', ['SPAM'], 'inbox', ['INBOX']],
  ['SPAM', ['SPAM'], 'trash', ['TRASH']],
  ['Label_1', ['Label_1'], 'inbox', ['INBOX']],
  ['Label_1', ['Label_1', 'INBOX'], 'archive', ['Label_1']],
  ['Label_1', ['Label_1'], { path: 'Label_2' }, ['Label_2']],
  ['Label_1', ['Label_1', 'INBOX'], 'trash', ['Label_1', 'TRASH']],
  ['Label_deleted', [], 'inbox', ['INBOX']]
] as const)('moving from %s with %j to %j leaves %j', async (folder, labels, target, after) => {
  // These two become Label_1 and Label_2 in the table. Label_deleted is a folder that has no label
  // any more, and mail can still be moved out of it.
  mailbox.createLabel('One')
  mailbox.createLabel('Two')
  const ids = [mailbox.add(mail('x'), { labels }), mailbox.add(mail('y'), { labels })]
  await gmail.move({ accountId: account.id, folder, uids: [], gmailMessageIds: ids, target })
  expect(ids.map((id) => [...(mailbox.messages.get(id)?.labels ?? [])].sort())).toEqual([after, after])
  // A single batch changes both messages, and their present labels aren't read beforehand.
  expect(server.requests).toEqual(['GET /labels', 'POST /messages/batchModify'])
})

test('moves that Gmail doesn’t know are refused before anything changes', async () => {
  const draft = mailbox.add(mail('x'), { labels: ['DRAFT'] })
  const move = (folder: string, target: 'inbox' | { path: string }, id = draft) =>
    gmail.move({ accountId: account.id, folder, uids: [], gmailMessageIds: [id], target })
  await expect(move('DRAFT', 'inbox')).rejects.toThrow('Gmail drafts cannot be moved to another folder.')
  await expect(move('INBOX', { path: 'SENT' })).rejects.toThrow('Gmail manages Sent and Drafts automatically.')
  await expect(move('INBOX', { path: 'Label_9' })).rejects.toThrow('That folder no longer exists on this account.')
  // Slashes and dots don't pass the check of ids, so this text can't get into a path or a request
  // body.
  await expect(move('INBOX', 'inbox', '../labels')).rejects.toThrow('Google returned an invalid mail response.')
  // Labels may have been read by then, but no change was sent.
  expect(asked(/^POST/)).toBe(0)
})

test('flags are labels, changed a thousand messages at a time', async () => {
  const id = mailbox.add(mail('x'))
  const ids = [id, ...Array.from({ length: 2499 }, (_, index) => `f${index}`)]
  await gmail.setFlags(account.id, 'INBOX', ids, { answered: true })
  // Gmail is given no label for answered, so this change alone needs no request.
  expect(server.requests).toEqual([])
  await gmail.setFlags(account.id, 'INBOX', ids, { seen: true, flagged: true })
  // The 2500 ids go out as 1000, 1000 and 500. Marking as seen takes UNREAD away, and flagging
  // adds STARRED.
  expect([asked(/batchModify/), mailbox.messages.get(id)?.labels]).toEqual([3, new Set(['INBOX', 'STARRED'])])
})

const outgoing = {
  ...{ to: [{ email: 'bob@gmail.com' }], cc: [], bcc: [{ email: 'eve@gmail.com' }] },
  ...{ subject: 'Hi', html: '', text: 'Hello', attachments: [] }
}

// The sizes lie on both sides of the 5,000,000 bytes from which a message is sent as an upload.
test.each([10, 6_000_000])('mail with %i bytes attached is sent, the hidden recipient hidden', async (size) => {
  const [bob, eve] = ['bob@gmail.com', 'eve@gmail.com'].map((email) => server.mailbox(email))
  const attachments = [{ filename: 'a.bin', contentType: 'application/pdf', content: new Uint8Array(size) }]
  const gmailThreadId = mailbox.add(mail('question'))
  const { result, raw } = await gmail.send(account, credential(), { ...outgoing, attachments, gmailThreadId })
  const copy = mailbox.messages.get(result.gmailMessageId ?? '')
  expect([copy?.threadId, copy?.labels]).toEqual([gmailThreadId, new Set(['SENT'])])
  // Leaves the Message-ID out of the comparison, so that a different one in the filed copy doesn't
  // matter. All else has to be equal.
  const withoutId = (source: Uint8Array = Buffer.of()) =>
    Buffer.from(source)
      .toString()
      .replace(/^Message-ID:.*/m, '')
  // Compared here and not by the matcher, which would otherwise print megabytes of text for a
  // difference.
  expect(withoutId(copy?.source) === withoutId(raw)).toBe(true)
  expect(result).toMatchObject({ accepted: ['bob@gmail.com', 'eve@gmail.com'], rejected: [] })
  // Takes the last message of each mailbox, as other tests write to the same addresses.
  for (const received of [bob, eve].map((each) => [...(each?.messages.values() ?? [])].at(-1)?.source.toString())) {
    expect(received).toContain('Subject: Hi')
    expect(received).not.toContain('Bcc')
  }
  // Only the large message may take the way of the upload.
  expect(asked(/uploadType=multipart/)).toBe(size > 5_000_000 ? 1 : 0)
})

// The first three answers leave open whether Google took the message: an outage, JSON without an
// id, and no JSON at all. The others are clear refusals and must not sound uncertain.
test.each([
  [() => refusal(503), 'Google did not confirm whether this message was sent.'],
  [() => Response.json({}), 'Google did not confirm whether this message was sent.'],
  [() => new Response('<html>'), 'Google did not confirm whether this message was sent.'],
  [() => refusal(400), 'Sending the Gmail message failed. Please try again.'],
  [
    () => Response.json({ error: { message: 'User-rate limit exceeded (Mail sending)' } }, { status: 429 }),
    'Gmail takes no more mail from this account for now. Try again in a few hours.'
  ],
  [() => refusal(413), 'This message is too large for your mail server.'],
  [() => refusal(403, 'domainPolicy'), 'Your Google Workspace policy blocks this Gmail action.']
])('a send that went wrong tells whether it may be out (%#)', async (answer, message) => {
  server.interceptors[0] = answer
  await expect(gmail.send(account, credential(), outgoing)).rejects.toThrow(message)
})

test('an answer to a conversation that was deleted meanwhile leaves, once', async () => {
  const gmailThreadId = mailbox.add(mail('question'))
  // The question was the conversation's only message, and its id is also the thread's, so the
  // conversation goes with it.
  mailbox.delete(gmailThreadId)
  await gmail.send(account, credential(), { ...outgoing, gmailThreadId })
  // The question is gone, so the one message is the copy of the answer. Two would mean that both
  // attempts had sent it.
  expect(mailbox.messages.size).toBe(1)
})

test('an invitation is answered to its organizer', async () => {
  const bob = server.mailbox('bob@gmail.com')
  const invite = {
    ...{ uid: '1', title: 'Lunch', start: 0, end: 1, allDay: false, method: 'REQUEST', sequence: 0 },
    status: 'needs-action' as const,
    organizer: { email: 'bob@gmail.com' }
  }
  await gmail.sendInviteReply(account, credential(), invite, 'accepted')
  // The reply has to arrive as mail in the organizer's mailbox, with the title of the event in its
  // subject.
  expect([...bob.messages.values()].at(-1)?.source.toString()).toContain('Subject: Accepted: Lunch')
})

test('one message is downloaded whole wherever it lies, unless it is too large or no longer wanted', async () => {
  const source = mail('x')
  const id = mailbox.add(source)
  const fetchSource = (folder: string, maxBytes: number, signal?: AbortSignal) =>
    gmail.fetchSource({ accountId: account.id, folder, uid: 0, uidValidity: 0, gmailMessageId: id }, maxBytes, signal)
  expect(Buffer.from(await fetchSource('INBOX', 1000)).toString()).toBe(source)
  mailbox.changeLabels(id, { removeLabelIds: ['INBOX'] })
  // The request still names the inbox, which the message has left. Only its Gmail id counts.
  expect(await fetchSource('INBOX', 1000)).toHaveLength(source.length)
  await expect(fetchSource('INBOX', 10)).rejects.toThrow("so its attachments can't be opened here.")
  const controller = new AbortController()
  server.interceptors[0] = () => {
    // Aborts while the request is under way. The server still answers as usual, so the
    // cancellation has to come from the signal.
    controller.abort()
    return undefined
  }
  await expect(fetchSource('INBOX', 1000, controller.signal)).rejects.toThrow('This mail operation was cancelled.')
})

test('a sign-in must be the account’s own, and a rejected one says so', async () => {
  await gmail.verify(account, credential())
  // The server accepts this token, as it is an address. The refusal comes from comparing that
  // address with the account's.
  await expect(gmail.verify(account, { accessToken: 'eve@gmail.com' })).rejects.toThrow(
    'Google signed in to a different email account.'
  )
  const rejected = 'Gmail authorization was rejected. Reconnect the account and allow Gmail access.'
  await expect(gmail.verify(account, { accessToken: 'old' })).rejects.toThrow(rejected)
  // A password is no access token, and the user gets the same advice as for a token that Google
  // rejects.
  await expect(gmail.verify(account, 'password')).rejects.toThrow(rejected)
})

test('a reconnect ends what was asked for before, a removal everything', async () => {
  const reached = Promise.withResolvers<void>()
  server.interceptors[0] = () => {
    reached.resolve()
    // Never settles, so the first sync hangs at the server while the second one waits behind it.
    return new Promise(() => {})
  }
  // Errors are caught right away and turned into their text, as a rejection that nobody handles
  // yet would fail the run.
  const before = [sync(), sync()].map((work) => work.catch((error: Error) => error.message))
  await reached.promise
  // Later requests are answered again; the one that hangs stays without an answer.
  server.interceptors.length = 0
  await gmail.disconnect(account.id)
  // Asked for after the disconnect, so it must not be cancelled along with the earlier ones.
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
  // The count was taken before the removal. That it hasn't grown shows that neither the sync nor
  // the send went out afterwards.
  expect(server.requests.length).toBe(requests)
})

test('a message that is on its way is never called cancelled', async () => {
  // Disconnects once the send has reached the server, and then never answers it.
  server.interceptors[0] = async () => {
    await gmail.disconnect(account.id)
    return new Promise<Response>(() => {})
  }
  // The server has the message already, so calling it cancelled could be wrong and lead to a
  // second send.
  await expect(gmail.send(account, credential(), outgoing)).rejects.toThrow('Google did not confirm')
})

test('a message that never got onto a line is not said to be out', async () => {
  // Nothing listens on a port that was just found free, so the connection fails before any of the
  // message is transmitted.
  const nobody = `https://localhost:${await freePort()}/`
  const offline = service({ fetch: (_address, request) => fetch(nobody, request) })
  // Here it is certain that nothing was sent, so the text must not say that Google failed to
  // confirm it.
  await expect(offline.send(account, credential(), outgoing)).rejects.toThrow('Could not reach Gmail.')
})
