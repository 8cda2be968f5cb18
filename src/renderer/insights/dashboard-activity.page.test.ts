import { beforeEach, expect, test } from 'vitest'
import { db } from '../store/database.ts'
import { readDashboardActivity, recordReplyDraftCreated, recordReplyDraftSent } from './dashboard-activity.ts'

const stored = async () => readDashboardActivity((await db.prefs.get('dashboard-activity'))?.value)

beforeEach(() => db.prefs.clear())

test('each kind of event counts once for an id, also when recorded twice at once', async () => {
  const account = { accountEmail: ' Me@Example.org ', accountId: '' }
  await Promise.all([
    recordReplyDraftCreated({ id: 'a', at: 5, ...account }),
    recordReplyDraftCreated({ id: 'a', at: 6 }),
    recordReplyDraftSent({ id: 'a', at: 7 }),
    recordReplyDraftCreated({ id: '' })
  ])
  expect((await stored()).events).toEqual([
    { id: 'a', kind: 'reply-draft-created', at: 5, accountEmail: 'me@example.org' },
    { id: 'a', kind: 'reply-draft-sent', at: 7 }
  ])
})

test('the oldest events end in the counters, and damaged ones are dropped', async () => {
  const events = Array.from({ length: 2000 }, (_, at) => ({ id: `${at}`, kind: 'reply-draft-created', at }))
  const archived = { replyDraftCreated: 2.5, replyDraftSent: -1, aiReplySent: 3 }
  await db.prefs.put({
    key: 'dashboard-activity',
    value: { events: [{ id: 'x', kind: 'other', at: 1 }, null, ...events], archived }
  })
  await recordReplyDraftSent({ id: 'new', at: 9 })
  const after = await stored()
  expect(after.archived).toEqual({ replyDraftCreated: 1, replyDraftSent: 0, aiReplySent: 3, replyDraftDiscarded: 0 })
  expect(after.events).toHaveLength(2000)
  expect(after.events.at(-1)?.id).toBe('new')
})
