/*
 * Fills the database with 10,000 mails and logs the total time and the longest pause of three
 * actions on all of them. The times are only printed; what can fail the test is an error, its time
 * limit or a mail left in the table at the end. All three actions get the same rows, read once at
 * the start, and archiving comes last because it empties the table.
 */
import { beforeAll, expect, test } from 'vitest'
import { createDemoBridge } from '../src/renderer/demo/demo-bridge.ts'
import { db } from '../src/renderer/store/database.ts'
import { putMessages } from '../src/renderer/store/messages.ts'
import { conversationMembers, setConversationsSeen } from '../src/renderer/sync/conversation-actions.ts'
import { moveMessages } from '../src/renderer/sync/move-messages.ts'
import { clearDatabase } from '../src/renderer/testing/clear-database.ts'
import { makeMessage } from '../src/renderer/testing/make-message.ts'
import { longestPause } from './longest-pause.ts'

const CHECKED = 10_000

globalThis.pelliwick = createDemoBridge()

beforeAll(async () => {
  await clearDatabase()
  // Ten batches, starting at uid 1, 1001 and so on up to 9001, give the uids 1 to 10,000 without a
  // gap. Each body has 10,000 characters, so one batch already holds ten million.
  for (let uid = 1; uid <= CHECKED; uid += 1000) {
    await putMessages(
      db,
      Array.from({ length: 1000 }, (_, index) => makeMessage({ uid: uid + index, html: 'word '.repeat(2000) }))
    )
  }
  await db.syncStates.put({ accountId: 'account', folder: 'INBOX', uidValidity: 1, highestUid: CHECKED, lastSyncAt: 0 })
}, 300_000)

async function measure(what: string, task: () => Promise<unknown>): Promise<void> {
  const { pause, total } = await longestPause(task)
  console.log(`${what}: ${total.toFixed(0)} ms, longest pause ${pause.toFixed(0)} ms`)
}

test('acting on 10,000 mails at once', async () => {
  const rows = await db.messages.toArray()
  await measure('members', () => conversationMembers(rows))
  await measure('marking read', () => setConversationsSeen(rows, true))
  await measure('archiving', () => moveMessages(rows, 'archive'))
  expect(await db.messages.count()).toBe(0)
}, 300_000)
