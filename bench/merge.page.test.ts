/*
 * Times how long merging a sync result takes and how long it blocks the thread, with 50,000 mails
 * already stored. The database is filled once; the first test adds new mails to it in rounds and
 * then merges an answer without any, and the second empties the folder. The tests therefore depend
 * on their order. Times are only printed; what can fail is the number of mails.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { applySyncResult } from '../src/renderer/store/apply-sync-result.ts'
import { PelliwickDB } from '../src/renderer/store/database.ts'
import { nextFlagPage } from '../src/renderer/store/flag-pages.ts'
import type { StoredMessage } from '../src/renderer/store/message-row.ts'
import { putMessages } from '../src/renderer/store/messages.ts'
import { makeMessage } from '../src/renderer/testing/make-message.ts'
import { longestPause } from './longest-pause.ts'

const CACHED = 50_000
const db = new PelliwickDB('bench-merge')

beforeAll(async () => {
  await db.delete()
  await db.open()
  // 50 batches of 1000, from uids 1 to 1000 up to 49,001 to 50,000.
  for (let uid = 1; uid <= CACHED; uid += 1000) {
    await putMessages(
      db,
      Array.from({ length: 1000 }, (_, index) => mail(uid + index, 500))
    )
  }
  // Tells the store that it knows the folder up to the last cached uid, under the numbering 1 that
  // the later answers repeat or replace.
  await db.syncStates.put({ accountId: 'account', folder: 'INBOX', uidValidity: 1, highestUid: CACHED, lastSyncAt: 0 })
}, 300_000)
afterAll(() => db.delete())

/**
 * `word ` has five characters, so a size of 500 gives 100 words.
 */
function mail(uid: number, bodySize: number): StoredMessage {
  return makeMessage({
    uid,
    to: Array.from({ length: 5 }, (_, index) => ({ name: `Person ${index}`, email: `person${index}@example.org` })),
    references: Array.from({ length: 5 }, (_, index) => `<${uid}.${index}.abcdefabcdef@mail.example.org>`),
    snippet: 'The quick brown fox jumps over the lazy dog. '.repeat(3),
    html: `<p>${'word '.repeat(bodySize / 5)}</p>`
  })
}

/**
 * Builds what a sync would answer. `known` is the highest uid before it, and the flag updates run
 * down from there: 50,000 to 49,801. Without new uids the highest stays `known`. New mails have
 * bodies a hundred times as long as the cached ones.
 */
const answer = (uids: readonly number[], known: number, reconcile: readonly number[]) => {
  const flags = { seen: false, flagged: false, answered: false }
  return {
    accountId: 'account',
    folder: 'INBOX',
    uidValidity: 1,
    highestUid: Math.max(known, ...uids),
    reset: false,
    messages: uids.map((uid) => mail(uid, 50_000)),
    flagUpdates: Array.from({ length: 200 }, (_, index) => ({ uid: known - index, flags })),
    vanishedUids: [],
    reconciledFlags: { requestedUids: reconcile, updates: reconcile.map((uid) => ({ uid, flags })) }
  }
}

test('merging 50 new mails into 50,000', async () => {
  // A listener is present throughout, so that the cost of telling one is part of the measurement.
  const stop = db.onRowsChanged(() => {})
  for (let round = 0; round < 5; round++) {
    // Follows what the earlier rounds added: in round 2 it is 50,100, and the new uids are 50,101
    // to 50,150. The flag page is read before the clock starts.
    const known = CACHED + round * 50
    const result = answer(
      Array.from({ length: 50 }, (_, index) => known + index + 1),
      known,
      await nextFlagPage(db, 'account', 'INBOX', round * 200)
    )
    const { pause, total } = await longestPause(async () => {
      expect(await applySyncResult(db, result)).toHaveLength(50)
    })
    console.log(`50 new mails: ${total.toFixed(0)} ms, longest pause ${pause.toFixed(0)} ms`)
  }
  // Five rounds of 50 have raised the highest uid to 50,250.
  const quiet = answer([], CACHED + 250, await nextFlagPage(db, 'account', 'INBOX', 0))
  const { pause, total } = await longestPause(() => applySyncResult(db, quiet))
  console.log(`nothing new: ${total.toFixed(0)} ms, longest pause ${pause.toFixed(0)} ms`)
  stop()
})

test('a renumbered folder of 50,000', async () => {
  // The numbering changes from 1 to 2. The flag updates are emptied, as counting down from 0 would
  // give uids below 1.
  const reset = { ...answer([], 0, []), uidValidity: 2, highestUid: 0, reset: true, flagUpdates: [] }
  const { pause, total } = await longestPause(() => applySyncResult(db, reset))
  console.log(`reset: ${total.toFixed(0)} ms, longest pause ${pause.toFixed(0)} ms`)
  expect(await db.messages.count()).toBe(0)
}, 120_000)
