/*
 * Runs the real database class against IndexedDB, mostly to check how data stored under older
 * schemas comes out of the upgrade. Those tests fill a database through plain Dexie at an old
 * version number, reopen it under the same name with PelliwickDB and compare the rows. The last
 * two start from a new database and look at the reports of changed rows and at a failed opening.
 * Databases are noted in a shared list, which is emptied after each test.
 */
import { Dexie } from 'dexie'
import { afterEach, expect, test, vi } from 'vitest'
import { errorMessage } from '../state/error-message.ts'
import { makeMessage } from '../testing/make-message.ts'
import { PelliwickDB } from './database.ts'
import { toRow } from './message-row.ts'

/**
 * Taking the entries out with splice leaves the list empty for the next test while their databases
 * are deleted.
 */
const opened: Dexie[] = []
afterEach(async () => {
  for (const database of opened.splice(0)) await database.delete()
})

/**
 * In Dexie's notation the first entry is the primary key, a star indexes each element of an array,
 * and brackets join fields into one compound key.
 */
const V1 = {
  messages: 'id, accountId, folder, threadId, date, messageId, *labels, [accountId+folder], [accountId+folder+uid]',
  insights: 'mailId',
  todos: 'id, mailId, dueAt, createdAt',
  syncStates: '[accountId+folder], accountId',
  labels: 'id',
  automations: 'id',
  prefs: 'key'
}

/** Stores the rows as an earlier version of the program did, then opens them with the present one. */
async function upgrade(version: number, stores: Record<string, string>, rows: Record<string, readonly object[]>) {
  // A random name keeps the tests from finding each other's data.
  const name = crypto.randomUUID()
  const old = new Dexie(name)
  old.version(version).stores(stores)
  for (const [table, values] of Object.entries(rows)) await old.table(table).bulkPut(values)
  // IndexedDB can't upgrade a database while a connection to the old version is still open.
  old.close()
  const database = new PelliwickDB(name)
  opened.push(database)
  return database
}

test('the first version opens with its mail, its to-dos and clean previews', async () => {
  // The preview of this mail holds raw markup, and the upgrade has to get "Lunch?" out of it.
  const leaked = makeMessage({ uid: 1, snippet: '<!DOCTYPE html><p>Lunch?', html: '<!doctype html><p>Lunch?</p>' })
  const plain = makeMessage({ uid: 2, text: 'Fine.' })
  const summary = { summary: ['Lunch'], source: 'heuristic' }
  const todo = { title: 'Answer', source: 'ai', done: false, suggestedDone: true, createdAt: 1, updatedAt: 1 }
  const database = await upgrade(1, V1, {
    messages: [leaked, plain],
    insights: [
      { ...summary, mailId: leaked.id },
      { ...summary, mailId: plain.id },
      { ...summary, mailId: 'leaking', summary: ['Sale <![endif]'] },
      { ...summary, mailId: 'by AI', source: 'claude', summary: ['<!doctype in a title'] }
    ],
    todos: [
      { ...todo, id: 'untouched' },
      { ...todo, id: 'edited', updatedAt: 2 }
    ],
    prefs: [{ key: 'signatures', value: { account: 'Me' } }]
  })
  expect(await database.messages.toArray()).toEqual([toRow({ ...leaked, snippet: 'Lunch?' }), toRow(plain)])
  expect(await database.bodies.toArray()).toEqual([
    { id: leaked.id, html: '<!doctype html><p>Lunch?</p>' },
    { id: plain.id, text: 'Fine.' }
  ])
  // Two of the four summaries go: the heuristic one of the mail whose preview was markup, and the
  // heuristic one with markup in its own text. The one from "claude" stays, though its text holds
  // a doctype as well.
  expect((await database.insights.toArray()).map(({ mailId }) => mailId).sort()).toEqual([plain.id, 'by AI'].sort())
  // A to-do whose updatedAt still equals its createdAt becomes a suggestion again. The one changed
  // at 2 keeps its fields as they were.
  expect(await database.todos.get('untouched')).toMatchObject({ status: 'suggested', suggestedDone: false })
  expect(await database.todos.get('edited')).toEqual({ ...todo, id: 'edited', updatedAt: 2 })
  expect(await database.prefs.get('signatures')).toEqual({ key: 'signatures', value: { account: 'Me' } })
})

const V9 = { ...V1, bodies: 'id', mailMetadata: 'id, accountId' }

test('endless references are cut, and the thread is named after the first that is left', async () => {
  const ids = Array.from({ length: 150 }, (_, index) => `<${index}@example.org>`)
  const long = `<${'a'.repeat(998)}@example.org>`
  const row = toRow(makeMessage({ references: [long, ...ids] }))
  // A metadata entry carries a copy of the row inside it, so the upgrade has to reach both places.
  const database = await upgrade(9, V9, { messages: [row], mailMetadata: [{ ...row, row }] })
  // Of 151 references the first is 1,012 characters long and is dropped. From the other 150 the
  // first and the last 99 stay, that is 0 and 51 to 149, which makes 100.
  const repaired = { references: [ids[0], ...ids.slice(-99)], threadId: '<0@example.org>' }
  expect(await database.messages.get(row.id)).toEqual({ ...row, ...repaired })
  expect((await database.mailMetadata.get(row.id))?.row).toEqual({ ...row, ...repaired })
})

test('files that only called themselves inline get their paperclip, and mail from the future its day', async () => {
  const photo = { id: '1', filename: 'photo.jpg', contentType: 'image/jpeg', size: 1, inline: true }
  // The logo has a content id and stays inline; the photo has none and becomes an ordinary
  // attachment.
  const logo = { ...photo, id: '2', cid: 'logo' }
  // A date in 2085 lies after the time of receipt, so the upgrade puts the 5 in its place.
  const row = toRow(makeMessage({ attachments: [photo, logo], date: Date.UTC(2085, 0), receivedAt: 5 }))
  const database = await upgrade(9, V9, { messages: [row], mailMetadata: [{ ...row, row }] })
  const repaired = { ...row, attachments: [{ ...photo, inline: false }, logo], date: 5 }
  expect(await database.messages.get(row.id)).toEqual(repaired)
  expect((await database.mailMetadata.get(row.id))?.row).toEqual(repaired)
})

test('checkpoints go back to the newest cached mail, and older mail is walked again', async () => {
  // INBOX claims UID 9, but under its UID validity of 1 only mail 7 is cached; the 9 there belongs
  // to validity 2. So it goes back to 7, with 8 as the oldest UID and 9 as the end of the repair.
  // Sent does have its 9 and needs no repair. Empty starts from 0 without an oldest UID or a flag
  // scan, and the Gmail API folder is left as it was.
  const state = { accountId: 'account', uidValidity: 1, oldestUid: 4, flagScanUid: 5, olderExhausted: true }
  const gmail = { ...state, folder: 'ALL_MAIL', highestUid: 0, uidValidity: 0, mailTransport: 'gmail-api' }
  const database = await upgrade(10, V9, {
    messages: [
      makeMessage({ uid: 7 }),
      makeMessage({ uid: 9, uidValidity: 2 }),
      makeMessage({ uid: 9, folder: 'Sent' })
    ],
    syncStates: [
      { ...state, folder: 'INBOX', highestUid: 9 },
      { ...state, folder: 'Sent', highestUid: 9 },
      { ...state, folder: 'Empty', highestUid: 9 },
      gmail
    ]
  })
  const reopened = { accountId: 'account', uidValidity: 1, olderExhausted: false }
  // The rows come back in the order of their primary key, hence by folder name and not as they
  // were put in.
  expect(await database.syncStates.toArray()).toEqual([
    gmail,
    { ...reopened, folder: 'Empty', highestUid: 0, repairThroughUid: 9 },
    { ...reopened, folder: 'INBOX', highestUid: 7, oldestUid: 8, flagScanUid: 5, repairThroughUid: 9 },
    { ...reopened, folder: 'Sent', highestUid: 9, oldestUid: 10, flagScanUid: 5 }
  ])
})

test('what a transaction did to the message rows is told after it, and nothing of a failed one', async () => {
  const database = new PelliwickDB(crypto.randomUUID())
  opened.push(database)
  const told: unknown[] = []
  database.onRowsChanged(({ stored, deleted }) => told.push([stored.map(({ subject }) => subject), deleted]))
  const rows = [1, 2, 3].map((uid) => toRow(makeMessage({ uid })))

  await database.transaction('rw', database.messages, async () => {
    await database.messages.bulkPut(rows)
    await database.messages.update('account:INBOX:1:1', { subject: 'Changed' })
    await database.messages.delete('account:INBOX:1:2')
    // Three writes have run by now, but the listener must not hear of them before the transaction
    // is through.
    expect(told).toEqual([])
  })
  const failed = database.transaction('rw', database.messages, async () => {
    await database.messages.clear()
    throw new Error('no')
  })
  await expect(failed).rejects.toThrow('no')
  await database.messages.where('id').startsWith('account:').delete()

  // The first transaction gives one report: mail 1 with its final subject, mail 3 as stored, and
  // mail 2 as deleted only, although it was stored first. The cleared table of the failed
  // transaction leaves no entry. The last delete, with no transaction around it, reports the two
  // ids it found.
  expect(told).toEqual([
    [['Changed', 'Message 3'], ['account:INBOX:1:2']],
    [[], ['account:INBOX:1:1', 'account:INBOX:1:3']]
  ])
})

test('a database that could not open on a full disk says so, and works again once there is room', async () => {
  const database = new PelliwickDB('full-disk')
  opened.push(database)
  // Only the next call to open throws; later ones reach the real IndexedDB again.
  vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    throw new DOMException('No space left on device', 'QuotaExceededError')
  })
  // Gives the stored key when the write succeeds and the text for the user when it fails, so both
  // outcomes can be compared as strings.
  const save = () =>
    database.prefs.put({ key: 'typed', value: 'Dear Ann' }).catch((error: unknown) => errorMessage(error, 'Failed.'))
  expect(await save()).toBe('The disk is full. Free some space; until then nothing is saved.')
  // Saving is tried again until it yields the key, so the same database object has to recover
  // without being built anew.
  await expect.poll(save).toBe('typed')
})
