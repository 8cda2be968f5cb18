/*
 * Holds the quick ways to a mail list against the full build: following small changes, building in
 * steps, and taking only the beginning. The first test puts the same random but repeatable changes
 * into a `GroupedRows` and a plain map, and carries one model through them. The other two share
 * one long list with scattered dates. Where whole lists are compared, the cached ids are checked
 * too, since they are kept apart from the rows.
 */
import '../supply-scheduling.ts'
import { expect, test } from 'vitest'
import { GroupedRows } from '../store/grouped-rows.ts'
import type { MessageRow } from '../store/message-row.ts'
import { groupRows } from '../testing/group-rows.ts'
import { makeMessage } from '../testing/make-message.ts'
import { groupConversations } from './conversations.ts'
import {
  beginningOfList,
  buildMailList,
  buildMailListInSteps,
  followMailList,
  idsOf,
  type MailListModel
} from './mail-list-model.ts'

const unread = ({ flags }: MessageRow) => !flags.seen

/** Rows that change at random, the same way for the same seed. */
function randomChanges(seed: number) {
  let state = seed
  const random = (below: number) => {
    // With seed 1 the first state is 1103527590, so a first `random(3)` gives 0.
    state = (state * 1103515245 + 12345) % 2 ** 31
    return state % below
  }
  // Six dates, five threads and two accounts make ties frequent, and a row set again under its old
  // id may move to another thread.
  const makeRow = (uid: number): MessageRow => {
    const { pinnedAt: _, ...row } = {
      ...makeMessage({ uid, date: random(6), threadId: `t${random(5)}`, accountId: `a${random(2)}` }),
      pinnedAt: 0
    }
    const flags = { seen: random(3) === 0, flagged: random(4) === 0, answered: false }
    return { ...row, id: `m${uid}`, flags, ...(random(5) === 0 && { pinnedAt: 1 + random(3) }) }
  }
  return { random, makeRow }
}

test.each([1, 2, 3, 4, 5])('a list that follows changes is the list built anew (%i)', async (seed) => {
  const { random, makeRow } = randomChanges(seed)
  const grouped = new GroupedRows()
  const rows = new Map<string, MessageRow>()
  let model = buildMailList({ ...grouped.handOut(), complete: true, version: 1 }, unread)
  for (let version = 2; version < 200; version++) {
    // One to three changes a version. Versions rise by one, as `followMailList` gives nothing
    // after a gap.
    for (let change = random(3); change >= 0; change--) {
      const row = makeRow(random(20))
      if (rows.has(row.id) && random(3) === 0) {
        rows.delete(row.id)
        grouped.delete(row.id)
      } else {
        rows.set(row.id, row)
        grouped.set(row)
      }
    }
    const followed = followMailList(model, { ...grouped.handOut(), complete: true, version }, unread)
    expect(followed?.rows).toEqual(groupConversations(groupRows(rows.values()), unread))
    if (followed) model = followed
    expect(idsOf(model.rows)).toEqual(model.rows.map(({ id }) => id))
  }
})

/** More conversations than one step takes, in no order. */
function longList() {
  // 7919 shares no factor with 9000, so each date from 0 to 8999 comes once: uid 1 has 7919, uid 2
  // has 6838.
  const rows = Array.from({ length: 9000 }, (_, uid) => ({
    ...makeMessage({ uid, date: (uid * 7919) % 9000, threadId: `t${uid % 7000}` }),
    flags: { seen: uid % 3 === 0, flagged: false, answered: false },
    ...(uid % 1000 === 1 && { pinnedAt: 1 })
  }))
  return { conversations: groupRows(rows), complete: true, version: 1 }
}

test('a list built in steps is the list built at once', async () => {
  const snapshot = longList()
  const { promise, resolve } = Promise.withResolvers<MailListModel>()
  buildMailListInSteps(snapshot, unread, resolve)
  const { rows } = await promise
  expect(rows).toEqual(buildMailList(snapshot, unread).rows)
  expect(idsOf(rows)).toEqual(rows.map(({ id }) => id))
})

test('the beginning of a long list is how the whole list begins', () => {
  const snapshot = longList()
  const whole = buildMailList(snapshot, unread).rows
  const beginning = beginningOfList(snapshot, unread) ?? []
  // The limit is the date at index 20 (2000 / 100) of the sampled ones, newest first.
  expect(beginning.length).toBeGreaterThan(50)
  expect(beginning.length).toBeLessThan(whole.length / 2)
  expect(beginning).toEqual(whole.slice(0, beginning.length))
  // Dates below 100 lie far behind the newest, so fewer than 50 rows are left.
  expect(beginningOfList(snapshot, ({ date }) => date < 100)).toBeUndefined()
})
