/*
 * Runs LiveRows against a PelliwickDB filled with made messages and checks what its snapshots
 * show. Each test stores rows, subscribes, which opens the set, and polls until the snapshot is
 * complete, since reading and publishing go on in the background. Later changes go through the
 * database and not through the set, so the way from a stored change to the list is tested too.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { makeMessage } from '../testing/make-message.ts'
import { PelliwickDB } from './database.ts'
import { listOrder } from './list-order.ts'
import { LiveRows, withoutConversations } from './live-rows.ts'
import { toRow } from './message-row.ts'
import { deleteMessages, putMessages } from './messages.ts'

let database: PelliwickDB
beforeEach(() => {
  database = new PelliwickDB(`live-rows-${Math.random()}`)
})
afterEach(() => database.delete())

const mails = (count: number, fields = {}) =>
  Array.from({ length: count }, (_, index) => makeMessage({ uid: index + 1, ...fields }))
/**
 * Flattening drops the empty places of conversations that are gone. Before the first snapshot the
 * list is empty, so a poll goes on instead of failing.
 */
const listed = (rows: LiveRows) => rows.getSnapshot()?.conversations.flat().sort(listOrder) ?? []
const uids = (rows: LiveRows) => listed(rows).map(({ uid }) => uid)

test('the newest rows come first, then all of them, however many share a date', async () => {
  await putMessages(database, mails(1300, { date: 5 }))
  await putMessages(database, [makeMessage({ uid: 2000, date: 9 }), makeMessage({ uid: 3000, folder: 'Sent' })])
  const rows = new LiveRows(database, [{ folder: 'INBOX' }])
  const sizes: number[] = []
  const stop = rows.subscribe(() => sizes.push(listed(rows).length))
  await expect.poll(() => rows.getSnapshot()?.complete).toBe(true)
  // INBOX holds 1300 + 1 rows; the one in Sent doesn't count. The first publish has the 100
  // newest, the second all 1301, and the listener is told no more often than that.
  expect(sizes).toEqual([100, 1301])
  expect(uids(rows)[0]).toBe(2000)
  stop()
})

test.each([
  ['the thread', undefined, 0],
  ['the page, where the thread does not start', 'data:text/javascript,throw new Error("broken")', 1]
])('rows are read whole by %s', async (_, program, warnings) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  onTestFinished(() => void vi.restoreAllMocks().unstubAllGlobals())
  // The bound program comes before whatever arguments the code passes, so a new Worker runs this
  // script, which throws at once.
  if (program) vi.stubGlobal('Worker', Worker.bind(null, program))
  const stored = [makeMessage({ uid: 2, labels: ['work'], accountId: 'other' }), makeMessage({ uid: 1 })]
  await putMessages(database, stored)
  const rows = new LiveRows(database, [{ folder: 'INBOX' }])
  onTestFinished(rows.subscribe(() => {}))
  await expect.poll(() => rows.getSnapshot()?.complete).toBe(true)
  expect(listed(rows)).toEqual(stored.map(toRow))
  expect(warn).toHaveBeenCalledTimes(warnings)
})

test('changes show at once, in their place, also those made while the rows are still being read', async () => {
  const all = mails(700)
  await putMessages(database, all)
  const rows = new LiveRows(database, [{ folder: 'INBOX' }])
  let told = 0
  const stop = rows.subscribe(() => told++)
  await expect.poll(() => rows.getSnapshot()).toBeDefined()

  // Only the first rows are sure to be there by now. A change made during the reading must not be
  // undone by an older state of the row that is read later. One row comes and one goes: 700 + 1 -
  // 1 = 700.
  await putMessages(database, [makeMessage({ uid: 1, subject: 'changed' }), makeMessage({ uid: 9999 })])
  await deleteMessages(database, [makeMessage({ uid: 2 }).id])
  await expect.poll(() => rows.getSnapshot()?.complete).toBe(true)
  await expect.poll(() => uids(rows)).toHaveLength(700)
  expect(uids(rows)[0]).toBe(9999)
  expect(listed(rows).at(-1)?.subject).toBe('changed')

  await database.messages.update(makeMessage({ uid: 5 }).id, { pinnedAt: 1 })
  await expect.poll(() => uids(rows)[0]).toBe(5)
  await database.messages.update(makeMessage({ uid: 5 }).id, { folder: 'Archive' })
  await expect.poll(() => uids(rows)).not.toContain(5)

  told = 0
  await putMessages(database, [makeMessage({ uid: 7000, folder: 'Sent' })])
  // A publish waits for a timer of its own, so a wrong one would come only after the write has
  // ended.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(told).toBe(0)
  stop()
})

test('conversations leave before they are deleted, and what a failure leaves comes back as it is by then', async () => {
  const [first, answer, deleted, other] = [
    makeMessage({ uid: 1, threadId: 'talk' }),
    makeMessage({ uid: 2, threadId: 'talk' }),
    makeMessage({ uid: 3, threadId: 'deleted' }),
    makeMessage({ uid: 4, threadId: 'other', accountId: 'another' })
  ]
  await putMessages(database, [first, answer, deleted, other])
  const rows = new LiveRows(database, [{ folder: 'INBOX' }])
  const stop = rows.subscribe(() => {})
  await expect.poll(() => rows.getSnapshot()?.complete).toBe(true)

  const work = withoutConversations([answer, deleted], async () => {
    // Letting go of the answer takes the first message of its thread along, so only uid 4 is left
    // while all four are still stored.
    await expect.poll(() => uids(rows)).toEqual([4])
    await database.messages.update(first.id, { subject: 'changed' })
    await deleteMessages(database, [deleted.id, other.id])
    await expect.poll(() => uids(rows)).toEqual([])
    throw new Error('The disk is full.')
  })
  await expect(work).rejects.toThrow('The disk is full.')
  // Uid 3 and 4 were deleted during the work and stay away. Uid 1 was changed while it was hidden
  // and returns with its new subject.
  await expect.poll(() => uids(rows)).toEqual([2, 1])
  expect(listed(rows)[1]?.subject).toBe('changed')
  stop()
})
