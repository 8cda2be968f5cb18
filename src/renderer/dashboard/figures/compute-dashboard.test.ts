/*
 * Drives the dashboard figures from end to end in memory: partial rows become messages, MailCopies
 * groups them, the merge rule sorts them into received, sent and junk, and computeDashboard counts
 * the result. The helper compute runs that path and fills in empty records, so a case states only
 * what matters to it. The clock is fixed at NOW and the zone at Berlin, since ranges and chart
 * days depend on both.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import type { SmartLabel } from '../../../shared/insight.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import type { CalendarInvite, SpecialUse } from '../../../shared/mail-message.ts'
import { EMPTY_DASHBOARD_ACTIVITY } from '../../insights/dashboard-activity.ts'
import { orderFolders } from '../../mailbox/folder-order.ts'
import type { FolderLists } from '../../mailbox/folders.ts'
import type { MessageRow } from '../../store/message-row.ts'
import type { ReplyDraft } from '../../store/reply-draft.ts'
import type { Todo } from '../../store/todo.ts'
import { makeMessage } from '../../testing/make-message.ts'
import { computeDashboard, type DashboardInput } from './compute-dashboard.ts'
import { MailCopies } from './mail-copies.ts'
import { mergeRule } from './merged-mail.ts'

beforeAll(() => {
  vi.stubEnv('TZ', 'Europe/Berlin')
})
afterAll(() => {
  vi.unstubAllEnvs()
})

// The clocks went forward on March 29.
const NOW = Date.parse('2026-03-31T09:00+02:00')
const LONG_AGO = Date.parse('2025-01-01T12:00Z')
const SEEN = { seen: true, flagged: false, answered: false }
/**
 * Written with a capital, unlike the account's address, so own mail must be recognised regardless
 * of case.
 */
const ME = { email: 'Me@example.org' }

const account = (id: string, email: string) => ({ id, email, provider: 'imap' }) as MailAccount
const ACCOUNTS = [account('account', 'me@example.org'), account('work', 'work@example.org')]
/**
 * The server's roles for the first account. The folder named Spam is an archive here, which sets
 * the server's word against the name.
 */
const ROLES: Readonly<Record<string, SpecialUse>> = {
  Alle: 'all',
  Markiert: 'flagged',
  Ausgang: 'sent',
  Spam: 'archive'
}
/**
 * The work account has no entry, and folders such as Drafts or Projects aren't listed, so those
 * are judged by their names.
 */
const LISTS: FolderLists = {
  account: {
    status: 'ready',
    folders: orderFolders(
      Object.entries(ROLES).map(([path, specialUse]) => ({ path, name: path, delimiter: '/', specialUse }))
    )
  }
}

type Rows = readonly Partial<MessageRow>[]

/**
 * Fields of the input replace the defaults. The accounts are taken out first because the merge
 * rule and the figures must work from the same list.
 */
async function compute(rows: Rows, input: Partial<DashboardInput> = {}) {
  const { accounts = ACCOUNTS } = input
  const copies = new MailCopies()
  for (const row of rows) copies.set(makeMessage({ date: NOW, ...row }))
  return computeDashboard({
    accounts,
    mail: await copies.deduplicate(mergeRule(accounts, LISTS), async () => {}),
    insights: new Map(),
    labels: [],
    todos: [],
    replyDrafts: [],
    syncStates: [],
    chatTimes: [],
    activity: EMPTY_DASHBOARD_ACTIVITY,
    replySettings: { enabled: false },
    range: 'all',
    now: NOW,
    ...input
  })
}

const inFolders = (folders: readonly string[], row: Partial<MessageRow> = {}): Rows =>
  folders.map((folder) => ({ folder, ...row }))
const gmail = (folders: readonly string[], gmailLabelIds: readonly string[]) =>
  inFolders(folders, { gmailMessageId: 'g1', gmailLabelIds, from: ME })

describe('what a mail counts as', () => {
  // A mail counts at most once under each head, but may count under two: a note to oneself is 1
  // received and 1 sent. The scanner's two mails share a Message-ID but differ in uid and date,
  // and stay 2.
  test.for<[string, Rows, [received: number, sent: number, spam: number]]>([
    ['copies in several folders', inFolders(['Alle', 'INBOX', 'Projects']), [1, 0, 0]],
    ['one Message-ID in two accounts', [{}, { accountId: 'work' }], [2, 0, 0]],
    ['a scanner that repeats its Message-ID', [{}, { uid: 2, messageId: '<1@example.org>', date: NOW - 1 }], [2, 0, 0]],
    ['no Message-ID', inFolders(['INBOX', 'Projects'], { messageId: '' }), [2, 0, 0]],
    ['an account that is gone', [{ accountId: 'gone' }], [0, 0, 0]],
    ['folders known by name', inFolders(['DELETED ITEMS', 'Entwürfe', 'Envoyés', 'Junk E-mail']), [0, 1, 1]],
    ['the server’s word over the name', inFolders(['Spam']), [1, 0, 0]],
    ['a note to oneself', inFolders(['INBOX', 'Alle', 'Ausgang'], { from: ME }), [1, 1, 0]],
    ['an own letter in All Mail alone', inFolders(['Alle'], { from: ME }), [0, 1, 0]],
    [
      'an own letter, starred and filed',
      inFolders(['Alle', 'Ausgang', 'Markiert', 'Projects'], { from: ME }),
      [0, 1, 0]
    ],
    ['a draft that shows in All Mail', inFolders(['Alle', 'Drafts'], { from: ME }), [0, 0, 0]],
    ['Gmail: a letter under a label', gmail(['ALL_MAIL', 'Label_1', 'SENT'], ['SENT', 'Label_1']), [0, 1, 0]],
    ['Gmail: a letter before Sent was opened', gmail(['STARRED'], ['SENT', 'STARRED']), [0, 1, 0]],
    ['Gmail: a note to oneself', gmail(['ALL_MAIL', 'INBOX', 'SENT'], ['SENT', 'INBOX']), [1, 1, 0]],
    ['Gmail: a draft', gmail(['ALL_MAIL'], ['DRAFT']), [0, 0, 0]],
    ['Gmail: a deleted letter', gmail(['TRASH'], ['SENT', 'TRASH']), [0, 0, 0]]
  ])('%s', async ([, rows, expected]) => {
    const { receivedCount, sentCount, spamCaughtCount } = await compute(rows)
    expect([receivedCount, sentCount, spamCaughtCount]).toEqual(expected)
  })

  test('without accounts, all that is stored counts', async () => {
    expect(await compute([{ accountId: 'gone' }], { accounts: [] })).toMatchObject({ receivedCount: 1, mailboxes: [] })
  })
})

test('unread are the inbox’s conversations of any date, by category and account', async () => {
  // Conversation a counts once for each account, though three of its mails are in the first. uid 5
  // is unread through its copy in Alle, and the snooze of uid 9 ends exactly at NOW. uid 7 lies
  // outside the inbox and uid 8 still sleeps, so a, a at work, 5 and 9 make 4.
  const snapshot = await compute(
    [
      { uid: 1, threadId: 'a', date: LONG_AGO },
      { uid: 2, threadId: 'a' },
      { uid: 3, threadId: 'a', category: 'updates' },
      { uid: 4, threadId: 'a', accountId: 'work' },
      // Read in the inbox, but not in its other place.
      { uid: 5, flags: SEEN, category: 'social' },
      { uid: 5, folder: 'Alle' },
      { uid: 6, flags: SEEN },
      { uid: 7, folder: 'Projects' },
      { uid: 8, snoozeUntil: NOW + 1 },
      { uid: 9, snoozeUntil: NOW, date: LONG_AGO }
    ],
    { range: '7d' }
  )
  // Received follows the range and leaves out uids 1 and 9, which gives 7 mails; uids 2 and 3
  // share a conversation, hence 6 threads.
  expect(snapshot).toMatchObject({ unreadCount: 4, unreadPrimaryCount: 3, receivedCount: 7, receivedThreads: 6 })
  // The slots sum to 5, not 4, because conversation a has unread mail in two categories.
  expect(snapshot.categories.map(({ unread }) => unread)).toEqual([3, 0, 1, 0, 1, 0])
  expect(snapshot.categories.map(({ share }) => share)).toEqual([71, 0, 14, 0, 14, 0])
  expect(snapshot.mailboxes).toMatchObject([
    { received: 6, unread: 3 },
    { received: 1, unread: 1 }
  ])
})

describe('days across a clock change', () => {
  const rows = [
    '2026-03-01T23:59+01:00',
    '2026-03-02T00:00+01:00',
    '2026-03-24T23:59+01:00',
    '2026-03-25T00:00+01:00',
    '2026-03-29T00:00+01:00',
    '2026-03-29T23:59+02:00',
    '2026-03-30T00:00+02:00',
    '2026-03-30T00:30+02:00',
    '2026-04-01T00:00+02:00'
  ].map((time, uid) => ({ uid, date: Date.parse(time) }))

  // The counts include the mail of April 1, which is still to come at NOW, but the chart stops at
  // the midnight before it. For 7d that leaves 5 of the 6 mails, and 5 / 7 rounds to 0.7; for
  // "all" it is 6 / 14, so 0.4.
  test.for([
    ['7d', 6, 'Last 7 days', 'Wed', 0.7],
    ['30d', 8, 'Last 30 days', 'Mar 2', 0.2],
    ['all', 9, 'Last 14 days', 'Mar 18', 0.4]
  ] as const)('%s', async ([range, receivedCount, chartWindowLabel, firstDay, dailyAverage]) => {
    const snapshot = await compute(rows, { range })
    // March 29 and 30 both have 2 mails, and the earlier is the peak.
    const peakDay = { label: 'Mar 29', count: 2 }
    expect(snapshot).toMatchObject({ receivedCount, chartWindowLabel, dailyAverage, peakDay })
    expect(snapshot.dailyActivity[0]?.shortLabel).toBe(firstDay)
    expect(snapshot.dailyActivity.slice(-7).map(({ received }) => received)).toEqual([1, 0, 0, 0, 2, 2, 0])
  })
})

test('summaries, spam and labels are taken from whichever copy has them', async () => {
  const id = (uid: number, folder = 'INBOX') => makeMessage({ uid, folder }).id
  const label = (name: string) => ({ id: name, name, color: 'red' }) as SmartLabel
  const snapshot = await compute(
    [{ labels: ['Work'] }, { folder: 'Alle', labels: ['Work', 'Trips'] }, { uid: 2, labels: ['Gone'] }, { uid: 3 }],
    {
      labels: ['Bills', 'Work', 'Trips'].map(label),
      insights: new Map([
        [id(1, 'Alle'), { isAiSummary: false, isSpam: true, links: 5 }],
        [id(1), { isAiSummary: true, isSpam: false, links: 2 }],
        [id(2), { isAiSummary: false, isSpam: true, links: 1 }]
      ])
    }
  )
  // For uid 1 the copy with the AI summary wins, so 2 links count instead of 5 and the spam mark
  // in Alle is passed over; the one spam is uid 2. One summary among 3 mails is 33 percent.
  expect(snapshot).toMatchObject({
    aiSummarizedCount: 1,
    aiSummaryCoverage: 33,
    extractedLinksCount: 2,
    spamCaughtCount: 1,
    smartLabeledCount: 1
  })
  expect(snapshot.labels.map(({ name, count }) => `${name} ${count}`)).toEqual(['Trips 1', 'Work 1', 'Bills 0'])
  expect(snapshot.dailyActivity.at(-1)).toMatchObject({ received: 3, summarized: 1 })
})

test('replies: what waits counts whatever its date, what was archived only in "All time"', async () => {
  const draft = (address: string, createdAt: number) =>
    ({ account: address, createdAt, date: NOW, subject: '', from: { name: 'Ann', email: 'a@b.c' } }) as ReplyDraft
  // The second draft has no creation time and falls back to its date, NOW. The third belongs to no
  // account and is left out.
  const input: Partial<DashboardInput> = {
    replyDrafts: [draft('work@example.org', LONG_AGO), draft('me@example.org', 0), draft('gone@example.org', NOW)],
    activity: {
      events: [
        { id: '1', kind: 'reply-draft-sent', at: LONG_AGO },
        { id: '2', kind: 'ai-reply-sent', at: NOW },
        { id: '3', kind: 'reply-draft-discarded', at: NOW }
      ],
      archived: { replyDraftCreated: 100, replyDraftSent: 10, aiReplySent: 20, replyDraftDiscarded: 100 }
    }
  }
  // Two sent events and 10 + 20 archived ones make 32; the discarded ones don't count.
  expect(await compute([], input)).toMatchObject({ aiRepliesSent: 32, aiRepliesWaiting: 2, aiRepliesTotal: 34 })
  // One sent event lies in the range, and of the two waiting drafts only the one dated NOW, so the
  // total is 1 + 1.
  expect(await compute([], { ...input, range: '7d' })).toMatchObject({
    aiRepliesSent: 1,
    aiRepliesWaiting: 2,
    aiRepliesTotal: 2,
    mailboxes: [{ waitingReplies: 1 }, { waitingReplies: 1 }],
    waitingReplyPreviews: [{ senderName: 'Ann', subject: '(no subject)' }, {}]
  })
})

test('schedules', async () => {
  const todos = (
    [
      { dueAt: NOW - 1 },
      { dueAt: NOW + 1, source: 'ai', status: 'accepted' },
      { dueAt: LONG_AGO, done: true },
      { dueAt: LONG_AGO, source: 'ai', status: 'suggested', createdAt: LONG_AGO, mailId: makeMessage({ uid: 1 }).id },
      {
        source: 'ai',
        status: 'suggested',
        createdAt: LONG_AGO + 1,
        mailId: makeMessage({ uid: 2 }).id,
        title: 'Newest'
      },
      { source: 'ai', status: 'suggested', createdAt: LONG_AGO + 2, mailId: 'gone' },
      { source: 'ai', status: 'ignored' }
    ] as const
  ).map((todo) => ({ source: 'user', done: false, createdAt: NOW, ...todo }) as Todo)
  expect(await compute([{ uid: 2 }, { uid: 1 }], { todos, range: '30d' })).toMatchObject({
    todosAiExtracted: 1,
    todosSuggested: 2,
    newestSuggestion: { mailId: makeMessage({ uid: 2 }).id, title: 'Newest' },
    todosOpen: 2,
    todosDueToday: 2,
    todosOverdue: 1,
    todoCompletionRate: 33
  })
})

test('pending are the invitations in the inbox that are neither answered, cancelled nor over, the next first', async () => {
  const invite = (uid: number, fields: Partial<CalendarInvite>, folder = 'INBOX') => ({
    uid,
    folder,
    calendar: {
      ...{ uid: String(uid), method: 'REQUEST', sequence: 0, title: '', start: NOW, end: NOW + 9, allDay: false },
      ...{ status: 'needs-action' as const, ...fields }
    }
  })
  // uid 2 ends exactly at NOW and still counts. The higher sequence decides for a meeting: the
  // cancellation removes meeting 6, and meeting 1 takes its changed title and start.
  const { pendingInvites } = await compute([
    invite(2, { start: NOW - 5, end: NOW }),
    invite(3, { start: NOW - 5, end: NOW - 1 }),
    invite(4, { status: 'tentative' }),
    invite(5, {}, 'Projects'),
    invite(6, { title: 'Cancelled', sequence: 1 }),
    invite(7, { uid: '6', method: 'CANCEL', sequence: 2 }),
    invite(8, { uid: '1', title: 'Later at first' }),
    invite(1, { title: 'Later', start: NOW + 5, sequence: 1 }),
    invite(9, { method: 'REPLY' })
  ])
  expect(pendingInvites.map(({ title }) => title)).toEqual(['Message 2', 'Later'])
})
