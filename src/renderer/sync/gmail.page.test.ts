/*
 * Checks how moves, flags and the loading of older mail treat a Gmail message that is cached in
 * several folders. The database starts with three rows of one message and a checkpoint for each
 * folder, and the bridge methods are mocked, so a test decides what Gmail answers and sees exactly
 * what it was asked. What counts is both sides: which rows are left, and which requests went out.
 * The last tests leave moves unanswered and finish them as the next page would.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectRealMail } from '../../../e2e/page/real-mail.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import type { GmailCheckpoint } from '../store/sync-state.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { markAnswered } from './answered-marks.ts'
import { finishHeldMoves, moveMessages } from './move-messages.ts'
import { foldersWithOlderMail, loadOlderMailIn, loadOlderPage } from './older-mail.ts'
import { setStarred } from './set-flags.ts'

const { mail } = connectRealMail()
const account = { id: 'account', email: 'me@gmail.com', mailTransport: 'gmail-api', createdAt: 5 } as MailAccount
/**
 * The page token says that older mail is left to fetch. The generation tells one listing from the
 * next, so that an answer meant for an earlier one can be recognized.
 */
const checkpoint: GmailCheckpoint = {
  accountId: 'account',
  folder: 'INBOX',
  uidValidity: 0,
  highestUid: 0,
  lastSyncAt: 1,
  mailTransport: 'gmail-api',
  gmailHistoryId: 'history',
  gmailGeneration: 1,
  gmailPageToken: 'page 2'
}
/**
 * The copies share the Gmail id and the labels and differ in folder and row id. The uid is 0 in
 * each, so it can't tell messages apart here.
 */
const copy = (folder: string) =>
  makeMessage({
    id: `account:${folder}:gmail:g`,
    folder,
    uid: 0,
    uidValidity: 0,
    gmailMessageId: 'g',
    gmailLabelIds: ['INBOX', 'Label_1']
  })
const inbox = copy('INBOX')
const labelled = copy('Label_1')
const all = copy('ALL_MAIL')
/**
 * An answer without news: no mail, no flags, just a newer history id. Tests spread it and add what
 * they need.
 */
const quiet = {
  accountId: 'account',
  folder: 'INBOX',
  uidValidity: 0,
  highestUid: 0,
  reset: false,
  messages: [],
  flagUpdates: [],
  vanishedUids: [],
  gmailHistoryId: 'next'
}

beforeEach(async () => {
  await clearDatabase()
  useApp.getState().setAccounts([account])
  await putMessages(db, [inbox, labelled, all])
  // Each folder gets the same page token, so all three count as having older mail.
  await db.syncStates.bulkPut(['INBOX', 'Label_1', 'ALL_MAIL'].map((folder) => ({ ...checkpoint, folder })))
})
afterEach(() => {
  vi.restoreAllMocks()
  useUi.setState({ toasts: [] })
})

/**
 * Rows come in the order of their ids, which begin with account and folder: ALL_MAIL, INBOX,
 * Label_1.
 */
const folders = async () => (await db.messages.toArray()).map(({ folder }) => folder)

test('all copies of a message change together, and Gmail is asked once', async () => {
  const setFlags = vi.spyOn(mail, 'setFlags').mockResolvedValue()
  await setStarred([labelled, inbox], true)
  await markAnswered(inbox)
  // Two of the three rows were passed in, but the third shows the same message and has to change
  // with them.
  expect((await db.messages.toArray()).every(({ flags }) => flags.flagged && flags.answered)).toBe(true)
  // Two rows of one message make one id in one request. The mark as answered changes the rows but
  // is not sent.
  expect(setFlags.mock.calls).toEqual([['account', 'INBOX', { gmailMessageIds: ['g'] }, { flagged: true }]])
})

test('an archived message leaves the inbox alone, and its to-do follows to a copy that stays', async () => {
  const move = vi.spyOn(mail, 'move').mockResolvedValue()
  const leaving = vi.fn()
  await db.todos.put({
    id: 'todo',
    title: 'Answer',
    mailId: 'account:INBOX:gmail:g',
    priority: 'low',
    source: 'user',
    done: false,
    suggestedDone: false,
    createdAt: 1,
    updatedAt: 1
  })
  // Of the three copies only the one in the inbox leaves, so the callback gets one row.
  expect(await moveMessages([inbox], 'archive', { beforeRemove: (rows) => leaving(rows.length) })).toBe(1)
  expect(await folders()).toEqual(['ALL_MAIL', 'Label_1'])
  expect(leaving.mock.calls).toEqual([[1]])
  expect(move).toHaveBeenCalledWith({
    accountId: 'account',
    folder: 'INBOX',
    uids: [],
    gmailMessageIds: ['g'],
    target: 'archive'
  })
  // Both remaining copies could take the to-do. It goes to the one in All Mail.
  expect(await db.todos.get('todo')).toMatchObject({ mailId: 'account:ALL_MAIL:gmail:g' })

  // Nothing leaves the cache here, but Gmail has to know.
  expect(await moveMessages([all], { path: 'Label_2' })).toBe(1)
  // Counts both moves so far: one that took a row away and one that took none.
  expect(move).toHaveBeenCalledTimes(2)

  // Trash would take both remaining rows. As Gmail refuses, they have to be back afterwards.
  move.mockRejectedValueOnce(new Error('No.'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await moveMessages([labelled], 'trash')
  expect(await folders()).toEqual(['ALL_MAIL', 'Label_1'])
})

test('a cursor that Gmail no longer knows starts the listing over, unless a sync has done so', async () => {
  const reset = { ...quiet, oldestUid: 0, exhausted: false, reset: true }
  // The first call gets the answer with a page token, later ones the quiet answer: a value given
  // once comes before the general one.
  const sync = vi
    .spyOn(mail, 'sync')
    .mockResolvedValue(quiet)
    .mockResolvedValueOnce({ ...quiet, gmailPageToken: 'page 1' })
  vi.spyOn(mail, 'fetchOlder').mockResolvedValueOnce(reset)
  expect(await loadOlderPage({ accountId: 'account', folder: 'INBOX' })).toBe(0)
  // Loading the page answers 0 without telling when the new listing has ended, so the state is
  // polled.
  await expect.poll(() => db.syncStates.get(['account', 'INBOX'])).toMatchObject({ gmailGeneration: 3 })
  expect(sync.mock.calls[0]?.[0]).toEqual({
    accountId: 'account',
    folder: 'INBOX',
    limit: 50,
    gmailRelist: true
  })

  // Another sync starts the listing over while the older page is on its way. The reset in the
  // answer then concerns a cursor that is no longer in use, and following it would throw the new
  // listing away.
  vi.mocked(mail.fetchOlder).mockImplementationOnce(async () => {
    await db.syncStates.put({ ...checkpoint, gmailGeneration: 9 })
    return reset
  })
  expect(await loadOlderPage({ accountId: 'account', folder: 'INBOX' })).toBe(0)
  expect(await db.syncStates.get(['account', 'INBOX'])).toMatchObject({ gmailGeneration: 9 })
  // The one new listing is that of the first half. The second half must not add any.
  expect(sync.mock.calls.filter(([{ gmailRelist }]) => gmailRelist)).toHaveLength(1)
})

test('a draft stays at once, and the rest moves', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const move = vi.spyOn(mail, 'move').mockResolvedValue()
  const draft = { ...all, id: 'account:ALL_MAIL:gmail:d', gmailMessageId: 'd', gmailLabelIds: ['DRAFT'] }
  await putMessages(db, [draft])
  // Counts the message that moves, not the draft. Trash takes all three rows of the other message,
  // so the draft's row is the only one left.
  expect(await moveMessages([draft, all], 'trash')).toBe(1)
  expect(move.mock.calls[0]?.[0].gmailMessageIds).toEqual(['g'])
  expect(await db.messages.toCollection().primaryKeys()).toEqual([draft.id])
  expect(useUi.getState().toasts[0]?.message).toBe('Gmail drafts cannot be moved to another folder.')
})

test('older mail that the user asks for comes, although the same page was put off in the idle', async () => {
  const page = { ...quiet, oldestUid: 0, exhausted: false }
  const older = { ...inbox, id: 'account:INBOX:gmail:o', gmailMessageId: 'o' }
  vi.spyOn(mail, 'fetchOlder').mockImplementation(async ({ idle }) =>
    idle ? { ...page, postponed: true } : { ...page, messages: [older] }
  )
  const folder = { accountId: 'account', folder: 'INBOX' }
  // Both ask for the same page at the same time. If the user's request shared the answer of the
  // idle one, it would be told that the page is postponed and add nothing.
  expect(await Promise.all([loadOlderPage(folder), loadOlderMailIn([folder])])).toEqual([0, { added: 1 }])
})

test('folders from before a reconnect are not walked', async () => {
  const { accountId, lastSyncAt } = checkpoint
  // A state without a mail transport, with uids as IMAP has them. It can't be continued with page
  // tokens, so it must not appear among the folders below.
  await db.syncStates.put({ accountId, folder: '[Gmail]/Sent', uidValidity: 1, highestUid: 9, lastSyncAt })
  const open = await foldersWithOlderMail(['account'])
  expect(open.map(({ folder }) => folder)).toEqual(['ALL_MAIL', 'INBOX', 'Label_1'])
})

test.each([
  ['takes rows away', labelled, 'trash'],
  ['takes no row away', all, { path: 'STARRED' }]
] as const)('a move that %s is finished by the next page, from the folder where it began', async (_, row, target) => {
  // A promise that never settles stands for a page that was closed before the answer came. The
  // move is therefore not awaited, as it would never end.
  const move = vi.spyOn(mail, 'move').mockReturnValue(new Promise(() => {}))
  void moveMessages([row], target)
  await expect.poll(() => move.mock.calls.length).toBe(1)
  move.mockResolvedValue()
  await finishHeldMoves()
  await expect.poll(() => db.heldMoves.count()).toBe(0)
  // The request is repeated once, unchanged but for the mark that it is resumed. The folder has to
  // be the first one, as it decides which label the move takes away.
  const [first, ...again] = move.mock.calls.map(([request]) => request)
  expect(again).toEqual([{ ...first, resumed: true }])
})

test('the next page finishes several moves of one message in their order', async () => {
  const move = vi.spyOn(mail, 'move').mockReturnValue(new Promise(() => {}))
  const targets = ['archive', 'inbox', { path: 'STARRED' }, { path: 'Label_1' }, 'trash'] as const
  for (const [index, target] of targets.entries()) {
    // The row is read anew each time, because the move before may have changed its labels. It is
    // still there for all five, as only the last target, trash, takes it out of All Mail.
    void moveMessages([(await db.messages.get(all.id)) ?? all], target)
    await expect.poll(() => move.mock.calls.length).toBe(index + 1)
  }
  // Forgets the five unanswered calls, so that the list below holds only those of the next page.
  move.mockClear().mockResolvedValue()
  await finishHeldMoves()
  await expect.poll(() => db.heldMoves.count()).toBe(0)
  // The order decides where the message ends: were the inbox to come after trash, it would be back
  // there.
  expect(move.mock.calls.map(([{ target }]) => target)).toEqual(targets)
})
