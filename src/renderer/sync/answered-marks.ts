import { singleFlightByKey } from '../../shared/single-flight.ts'
import { getBridge } from '../state/bridge.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import { patchMessages } from '../store/patch-messages.ts'
import { changeUnsentMarks, unsentMarks } from '../store/unsent-marks.ts'
import { beginFlagWrite, endFlagWrite, hasPendingFlags } from './flag-revisions.ts'
import { MAX_MARK_FAILURES, setFlag } from './set-flags.ts'

// The user didn't ask for these marks, so a failure isn't told: they go later.

export async function markAnswered(row: MessageRow): Promise<void> {
  if (row.flags.answered) return
  const fail = (_ids: unknown, _write: unknown, error: unknown) => Promise.reject(error)
  await keepUntilSent(row.accountId, row.messageId, () => setFlag([row], 'answered', true, fail))
}

/** The same for a mail whose place on the server isn't known. */
export async function markAnsweredSomewhere(accountId: string, messageId: string): Promise<void> {
  await keepUntilSent(accountId, messageId, () => getBridge().mail.markAnswered(accountId, messageId))
}

/** Tells an account's server, now that it answers again, what was answered meanwhile. */
export const sendUnsentAnsweredMarks = singleFlightByKey(async (accountId: string): Promise<void> => {
  const prefix = `${accountId}:`
  const keys = [...(await unsentMarks(db, 'unsentAnsweredMarks')).keys()].filter((key) => key.startsWith(prefix))
  for (const messageId of keys.map((key) => key.slice(prefix.length))) {
    const copies = await db.messages.where('messageId').equals(messageId).toArray()
    const own = copies.filter((copy) => copy.accountId === accountId)
    const ids = own.map(({ id }) => id)
    if (ids.some(hasPendingFlags)) continue
    beginFlagWrite(ids)
    try {
      await markAnsweredSomewhere(accountId, messageId)
      // The sync that has just ended may have brought them without the mark.
      const patches = own.map(({ id, flags }) => ({ id, patch: { flags: { ...flags, answered: true } } }))
      await patchMessages(db, patches)
    } finally {
      endFlagWrite(ids)
    }
  }
})

/** By the Message-ID, as the mail may move, and from the start on, as the program may end before the server answers. */
async function keepUntilSent(accountId: string, messageId: string, send: () => Promise<void>): Promise<void> {
  const key = `${accountId}:${messageId}`
  await changeUnsentMarks(db, 'unsentAnsweredMarks', (marks) => marks.set(key, (marks.get(key) ?? 0) + 1))
  const sent = await send().then(
    () => true,
    () => false
  )
  await changeUnsentMarks(db, 'unsentAnsweredMarks', (marks) => {
    if (sent || (marks.get(key) ?? 0) >= MAX_MARK_FAILURES) marks.delete(key)
  })
}
