/*
 * Checks that a mail list carried along from change to change equals one built from scratch. A
 * seeded generator makes the rows and changes, so a failing seed fails again in the same way. The
 * followed model is handed from step to step, so a mistake in an early step can still show in
 * later ones.
 */
import { expect, test } from 'vitest'
import { listOrder } from '../store/list-order.ts'
import type { RowChange } from '../store/live-rows.ts'
import type { MessageRow } from '../store/message-row.ts'
import { makeMessage } from '../testing/make-message.ts'
import { buildMailList, followMailList } from './mail-list-model.ts'

const unread = (rows: readonly MessageRow[]) => rows.filter(({ flags }) => !flags.seen)

/** Rows that change at random, the same way for the same seed. */
function randomChanges(seed: number) {
  let state = seed
  const random = (below: number) => {
    // With seed 1 the first state is 1103527590, so a first random(3) gives 0.
    state = (state * 1103515245 + 12345) % 2 ** 31
    return state % below
  }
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

test.each([1, 2, 3, 4, 5])('a list that follows changes is the list built anew (%i)', (seed) => {
  const { random, makeRow } = randomChanges(seed)
  const rows = new Map<string, MessageRow>()
  const snapshot = (version: number, changes?: readonly RowChange[]) => ({
    rows: [...rows.values()].sort(listOrder),
    complete: true,
    version,
    ...(changes && { changes })
  })
  let model = buildMailList(snapshot(1), unread)
  for (let version = 2; version < 200; version++) {
    const changes = Array.from({ length: 1 + random(3) }, (): RowChange => {
      // Twenty possible ids make repeats frequent. A repeated id may come with another thread or
      // account, which moves the message to another conversation.
      const after = makeRow(random(20))
      const before = rows.get(after.id)
      // A row that was not there cannot go, so a change has `before`, `after` or both.
      const gone = before && random(3) === 0
      if (gone) rows.delete(after.id)
      else rows.set(after.id, after)
      return { ...(before && { before }), ...(!gone && { after }) }
    })
    model = followMailList(model, snapshot(version, changes), unread)
    expect(model.rows).toEqual(buildMailList(snapshot(version), unread).rows)
  }
})
