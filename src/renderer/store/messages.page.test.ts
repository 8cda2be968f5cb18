/*
 * Runs the message store's functions against an actual Dexie database and reads the tables back to
 * see what they left there. Each test starts with an empty database and fills it through
 * putMessages, saveInsight or direct table writes. It then changes something, such as a move, a
 * patch, a new summary or an account's removal. The checks look at messages, bodies, insights and
 * heldMoves separately, because one mail is spread over these tables and a step could leave a part
 * behind.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Insight } from '../../shared/insight.ts'
import { makeMessage } from '../testing/make-message.ts'
import { orphanedAccountIds, removeAccountData } from './account-data.ts'
import type { AssistantChat } from './assistant-chat.ts'
import { PelliwickDB } from './database.ts'
import { detachMessages, putBackHeldMessages, settleHeldMessages } from './held-moves.ts'
import { findByMessageId, getFullMessage, putMessages, replaceBody } from './messages.ts'
import { patchMessages, revertPatches } from './patch-messages.ts'
import { saveInsight } from './save-insight.ts'

/**
 * The name is random, so no test meets rows of another, and each database is deleted after its
 * test.
 */
let db: PelliwickDB
beforeEach(() => {
  db = new PelliwickDB(crypto.randomUUID())
})
afterEach(() => db.delete())

/**
 * The source defaults to 'claude', so a test that needs an offline summary has to pass
 * 'heuristic'. The mailId needs no row in messages.
 */
const insight = (mailId: string, fields: Partial<Insight> = {}): Insight => ({
  mailId,
  summary: ['Lunch?'],
  links: [],
  language: 'en',
  isSpam: false,
  category: 'updates',
  labels: [],
  generatedAt: 1,
  source: 'claude',
  ...fields
})

test('a message taken away for a move comes back as it was, and its summary never left', async () => {
  const message = makeMessage({ html: '<p>Hi</p>', gmailMessageId: 'g1' })
  await putMessages(db, [message])
  await saveInsight(db, insight(message.id))
  await db.syncStates.put({ accountId: 'account', folder: 'INBOX', uidValidity: 1, highestUid: 1, lastSyncAt: 1 })
  const rows = await db.messages.toArray()

  // Dexie refuses a table outside the running transaction's scope, so this one spans them all.
  await db.transaction('rw', db.tables, () =>
    detachMessages(db, { moveId: 'move', target: 'trash', moving: rows, removed: rows, relabelled: [] })
  )
  expect(await getFullMessage(db, message.id)).toBeUndefined()

  await putBackHeldMessages(db, 'move', rows)
  // rows[0] was read from messages, where toRow has stripped the html. Adding it here therefore
  // checks that the body came back along with the row.
  expect(await getFullMessage(db, message.id)).toEqual({ ...rows[0], html: '<p>Hi</p>' })
  expect(await db.insights.count()).toBe(1)
  expect(await db.heldMoves.count()).toBe(0)
})

test('hundreds of messages are settled in one transaction', async () => {
  // The uids run from 0 to 499 so that each message gets an id, and thus a row, of its own.
  await putMessages(
    db,
    Array.from({ length: 500 }, (_, uid) => makeMessage({ uid }))
  )
  const rows = await db.messages.toArray()
  await db.transaction('rw', db.tables, () =>
    detachMessages(db, { moveId: 'move', target: 'trash', moving: rows, removed: rows, relabelled: [] })
  )
  expect(await db.heldMoves.count()).toBe(500)
  await settleHeldMessages(db, 'move', rows)
  expect(await db.heldMoves.count()).toBe(0)
  // putMessages writes a body record even for a message without html or text, so zero means that
  // all 500 were deleted.
  expect(await db.bodies.count()).toBe(0)
})

test('a body never outlives its row', async () => {
  await replaceBody(db, 'gone', { html: '<p>Hi</p>' })
  expect(await db.bodies.count()).toBe(0)
})

test('taking a change back leaves alone what else has changed, and what was absent is absent again', async () => {
  const message = makeMessage()
  await putMessages(db, [message])
  // The id without a row comes first on purpose: previous must keep its place with undefined, as
  // revertPatches gets each earlier row by index.
  const patches = [
    { id: 'missing', patch: { snoozeUntil: 5 } },
    { id: message.id, patch: { snoozeUntil: 5 } }
  ]
  const previous = await patchMessages(db, patches)
  expect(previous.map((row) => row?.id)).toEqual([undefined, message.id])

  const flags = { seen: true, flagged: true, answered: false }
  await patchMessages(db, [{ id: message.id, patch: { flags } }])
  await revertPatches(
    db,
    patches.map((patch, index) => ({ ...patch, previous: previous[index] }))
  )
  const row = await db.messages.get(message.id)
  expect(row).toEqual({ ...message, flags })
  // toEqual treats a key that is undefined like one that is absent, so only this line shows that
  // the key itself is gone.
  expect(row).not.toHaveProperty('snoozeUntil')
})

test('labels set by hand outlive every summary, and one taken off by hand stays off', async () => {
  // 'taken off' is among the discovered labels but no longer on the message, which is how a label
  // removed by hand looks.
  const message = makeMessage({ labels: ['hand', 'found'], discoveredLabels: ['found', 'taken off'] })
  await putMessages(db, [message])
  const labels = async () => {
    const row = await db.messages.get(message.id)
    const stored = await db.insights.get(message.id)
    return { labels: row?.labels, found: row?.discoveredLabels, added: stored?.addedLabels, is: row?.category }
  }

  // An offline summary only adds: 'found' stays beside 'offline', and the category remains
  // 'important' although the summary says 'updates'.
  await saveInsight(db, insight(message.id, { source: 'heuristic', labels: ['offline'] }))
  expect(await labels()).toEqual({
    labels: ['hand', 'found', 'offline'],
    found: ['found'],
    added: ['offline'],
    is: 'important'
  })
  // This summary replaces the discovered labels 'found' and 'offline'. It names 'hand' too, but
  // addedLabels lists just 'ai', so 'hand' still counts as the user's.
  await saveInsight(db, insight(message.id, { labels: ['hand', 'ai'] }))
  expect(await labels()).toEqual({ labels: ['hand', 'ai'], found: undefined, added: ['ai'], is: 'updates' })

  await saveInsight(db, insight('not cached', { labels: ['ai'] }))
  expect(await db.insights.get('not cached')).toMatchObject({ addedLabels: ['ai'] })
})

test('of two copies with one Message-ID the inbox has the answer', async () => {
  const copy = { messageId: '<1@x>', text: 'Hi' }
  await putMessages(db, [
    makeMessage({ ...copy, folder: 'Archive' }),
    makeMessage({ ...copy, folder: 'INBOX' }),
    makeMessage({ ...copy, accountId: 'a' })
  ])
  // The copy of account 'a' is passed over because 'account' has two of its own. The text comes
  // from bodies, joined to the row that was chosen.
  expect(await findByMessageId(db, 'account', '<1@x>')).toMatchObject({ folder: 'INBOX', text: 'Hi' })
  expect(await findByMessageId(db, 'account', '')).toBeUndefined()
})

test('a removed account leaves nothing behind, and others lose nothing', async () => {
  const [gone, kept] = [makeMessage({ accountId: 'gone', text: 'Hi' }), makeMessage({ accountId: 'kept', text: 'Hi' })]
  await putMessages(db, [gone, kept])
  // The third id has a summary but no row, so removal can't find it by way of messages.
  for (const { id } of [gone, kept, makeMessage({ accountId: 'gone', folder: 'Moved' })]) {
    await saveInsight(db, insight(id))
  }
  const chat = (id: string, mailId: string): AssistantChat => ({
    id,
    title: '',
    createdAt: 1,
    updatedAt: 1,
    turns: [],
    mails: { m1: { mailId, subject: '', from: { email: '' }, date: 1 } }
  })
  await db.assistantChats.bulkPut([chat('about gone', gone.id), chat('about kept', kept.id)])
  const todo = { title: 'x', priority: 'low', done: false, suggestedDone: false, createdAt: 1, updatedAt: 1 } as const
  await db.todos.bulkPut([
    { ...todo, id: 'of gone', accountId: 'gone', source: 'ai' },
    { ...todo, id: 'of nobody', source: 'user' }
  ])
  // 'never had mail' is known by its checkpoint alone, and must be reported as orphaned all the
  // same.
  const checkpoint = { folder: 'INBOX', uidValidity: 1, highestUid: 1, lastSyncAt: 1 }
  await db.syncStates.bulkPut([
    { ...checkpoint, accountId: 'gone' },
    { ...checkpoint, accountId: 'never had mail' }
  ])
  expect((await orphanedAccountIds(db, ['kept'])).sort()).toEqual(['gone', 'never had mail'])

  await removeAccountData(db, 'gone')
  expect(await db.messages.toCollection().primaryKeys()).toEqual([kept.id])
  expect(await db.bodies.toCollection().primaryKeys()).toEqual([kept.id])
  expect(await db.insights.toCollection().primaryKeys()).toEqual([kept.id])
  expect(await db.assistantChats.toCollection().primaryKeys()).toEqual(['about kept'])
  expect(await db.todos.toCollection().primaryKeys()).toEqual(['of nobody'])
  // 'gone' is no longer reported, so its checkpoint went as well.
  expect(await orphanedAccountIds(db, ['kept'])).toEqual(['never had mail'])
})
