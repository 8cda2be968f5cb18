/*
 * Plays answers from Gmail into a fresh database through applySyncResult and applyOlderResult,
 * then compares rows, references and checkpoints. The small builders below make a message, an
 * answer and a label update with defaults, so that a test names only what matters to it. Most
 * tests apply several answers in a row, as the outcome depends on what the earlier ones left
 * behind.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { GmailLabelUpdate, SyncResult } from '../../bridge/mail.ts'
import { makeMessage } from '../testing/make-message.ts'
import { applyOlderResult } from './apply-older-result.ts'
import { applySyncResult } from './apply-sync-result.ts'
import { PelliwickDB } from './database.ts'
import type { StoredMessage } from './message-row.ts'

let db: PelliwickDB
beforeEach(() => {
  db = new PelliwickDB(crypto.randomUUID())
})
afterEach(() => db.delete())

const UNREAD = { seen: false, flagged: false, answered: false }

/**
 * The id has both folder and message in it, so one Gmail message in two folders makes two rows
 * that share their gmailMessageId.
 */
const gmail = (id: string, folder: string, gmailLabelIds: string[], fields: Partial<StoredMessage> = {}) =>
  makeMessage({
    id: `account:${folder}:gmail:${id}`,
    folder,
    uid: 0,
    uidValidity: 0,
    messageId: `<${id}@example.org>`,
    gmailMessageId: id,
    gmailThreadId: `thread of ${id}`,
    gmailLabelIds,
    ...fields
  })

/**
 * Has no gmailPageToken unless a test adds one: its presence alone, even when empty, would begin a
 * new listing and raise the generation.
 */
const answer = (folder: string, messages: readonly StoredMessage[], fields: Partial<SyncResult> = {}) => ({
  accountId: 'account',
  folder,
  uidValidity: 0,
  highestUid: 0,
  reset: false,
  messages,
  flagUpdates: [],
  vanishedUids: [],
  gmailHistoryId: 'history',
  ...fields
})

const labels = (gmailMessageId: string, gmailLabelIds: string[], flags = UNREAD): GmailLabelUpdate => ({
  gmailMessageId,
  gmailLabelIds,
  flags
})

const cachedIds = () => db.messages.toCollection().primaryKeys()
const checkpoint = (folder: string) => db.syncStates.get(['account', folder])

const todo = {
  id: 'todo',
  title: 'Answer',
  priority: 'low',
  done: false,
  suggestedDone: false,
  createdAt: 1,
  updatedAt: 1,
  source: 'user'
} as const

test('a message that leaves a label leaves its folder, and what points at it follows to a copy that stays', async () => {
  const inbox = gmail('a', 'INBOX', ['INBOX'])
  const all = gmail('a', 'ALL_MAIL', ['INBOX'])
  await applySyncResult(db, answer('INBOX', [inbox]))
  await applySyncResult(db, answer('ALL_MAIL', [all]))
  await db.todos.put({ ...todo, mailId: inbox.id })
  await db.drafts.put({
    id: 'draft',
    mode: 'reply',
    accountId: 'account',
    to: '',
    cc: '',
    bcc: '',
    showCc: false,
    subject: '',
    html: '',
    text: '',
    style: 'friendly',
    language: 'auto',
    unsavedFiles: [],
    updatedAt: 1,
    sourceMailId: inbox.id,
    forwardOf: { accountId: 'account', folder: 'INBOX', uid: 0, uidValidity: 0, gmailMessageId: 'a' }
  })

  await applySyncResult(db, answer('INBOX', [], { gmailLabelUpdates: [labels('a', ['STARRED'])] }))
  expect(await cachedIds()).toEqual([all.id])
  expect(await db.todos.get('todo')).toMatchObject({ mailId: all.id })
  expect(await db.drafts.get('draft')).toMatchObject({
    sourceMailId: all.id,
    gmailThreadId: 'thread of a',
    forwardOf: { folder: 'ALL_MAIL', gmailMessageId: 'a' }
  })

  const trashed = labels('a', ['STARRED', 'TRASH'])
  // The answer is for INBOX, yet the row in ALL_MAIL goes too, since labels are applied to the
  // message's rows in whatever folder.
  await applySyncResult(db, answer('INBOX', [], { gmailLabelUpdates: [trashed] }))
  expect(await cachedIds()).toEqual([])

  // No row is cached by now, but what was remembered for a later copy has to go as well.
  await applySyncResult(db, answer('INBOX', [], { gmailDeletedMessageIds: ['a'] }))
  expect(await db.mailMetadata.count()).toBe(0)
})

test('what the user has just done wins over an answer from before', async () => {
  const [starred, moved] = [gmail('a', 'INBOX', ['INBOX']), gmail('b', 'INBOX', ['INBOX'])]
  await applySyncResult(db, answer('INBOX', [{ ...starred, flags: { ...UNREAD, flagged: true, answered: true } }]))
  // Applied as it stands, this would take the first message out of the inbox and bring the second
  // back into it.
  const stale = answer('INBOX', [moved], { gmailLabelUpdates: [labels('a', [])] })
  const added = await applySyncResult(db, stale, {
    hasPendingFlags: (id) => id === starred.id,
    movedAway: (id) => id === moved.id
  })
  expect(added).toEqual([])
  expect(await db.messages.toArray()).toMatchObject([{ id: starred.id, flags: { flagged: true } }])

  // Gmail knows no "answered", so it is never taken back.
  await applySyncResult(db, answer('INBOX', [starred]))
  // Nothing is pending this time, so Gmail's flagged = false is taken over. Answered stays,
  // because mergeGmailMessage keeps it if a cached copy has it.
  expect(await db.messages.toArray()).toMatchObject([{ flags: { flagged: false, answered: true } }])
})

test('an answer without news touches no row', async () => {
  const message = gmail('a', 'INBOX', ['INBOX'], { category: 'important' })
  // The empty token begins a listing that has no further page: generation 0 + 1, with nothing
  // older left to fetch.
  await applySyncResult(db, answer('INBOX', [message], { gmailPageToken: '' }))
  expect(await checkpoint('INBOX')).toMatchObject({ gmailGeneration: 1, olderExhausted: true })

  let changes = 0
  // Listens only from here on, so storing the message above is not counted. The second answer
  // repeats the labels that are already cached; only the checkpoint may change.
  db.onRowsChanged(() => changes++)
  const quiet = answer('INBOX', [], { gmailHistoryId: 'next', gmailLabelUpdates: [labels('a', ['INBOX'])] })
  await applySyncResult(db, quiet, { gmailFlagScanId: 'a' })
  expect(changes).toBe(0)
  expect(await checkpoint('INBOX')).toMatchObject({
    gmailHistoryId: 'next',
    gmailGeneration: 1,
    olderExhausted: true,
    gmailFlagScanId: 'a'
  })
})

test('an older page counts only while its listing does', async () => {
  await applySyncResult(db, answer('INBOX', [gmail('b', 'INBOX', ['INBOX'])], { gmailPageToken: 'page 2' }))
  const page = {
    accountId: 'account',
    folder: 'INBOX',
    uidValidity: 0,
    oldestUid: 0,
    reset: false,
    messages: [gmail('a', 'INBOX', ['INBOX']), gmail('b', 'INBOX', ['INBOX'], { subject: 'Other', receivedAt: 9 })],
    exhausted: true
  }
  // The first sync made generation 1, so a page asked for under generation 0 belongs to a listing
  // that no longer holds, and nothing of it is stored.
  const stale = { gmailCursor: { generation: 0, pageToken: 'page 2' } }
  expect(await applyOlderResult(db, page, stale)).toEqual([])

  const added = await applyOlderResult(db, page, { gmailCursor: { generation: 1, pageToken: 'page 2' } })
  expect(added.map(({ gmailMessageId }) => gmailMessageId)).toEqual(['a'])
  // The message was cached already, so it isn't reported as added and keeps its subject. Only the
  // missing time of arrival is filled in from the page.
  expect(await db.messages.get('account:INBOX:gmail:b')).toMatchObject({ subject: 'Message 0', receivedAt: 9 })
  const state = await checkpoint('INBOX')
  expect(state).toMatchObject({ olderExhausted: true })
  // The page was the last one, so no token may stay behind that would ask for more.
  expect(state).not.toHaveProperty('gmailPageToken')
})
