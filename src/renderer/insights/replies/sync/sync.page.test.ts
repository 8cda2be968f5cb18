/*
 * Runs the sync of replies against a demo service and the local database. The device under test
 * reaches `service` through the spied bridge, while the tests push into it directly to play
 * another device. A typical case queues a reply, syncs, changes one side or both, syncs again, and
 * then compares `texts`, which is what this device stores, with `held`, which is what the service
 * has.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Bridge } from '../../../../bridge/bridge.ts'
import { createDemoBridge } from '../../../demo/demo-bridge.ts'
import { createDemoSync } from '../../../demo/demo-sync.ts'
import { DEMO_FOLDERS } from '../../../demo/people.ts'
import { orderFolders } from '../../../mailbox/folder-order.ts'
import { useFolders } from '../../../mailbox/folders.ts'
import { dropAnsweredDrafts } from '../../../reply-drafts/drop-answered.ts'
import { getBridge, provideDemoBridge } from '../../../state/bridge.ts'
import { db } from '../../../store/database.ts'
import { putMessages } from '../../../store/messages.ts'
import { clearDatabase } from '../../../testing/clear-database.ts'
import { makeMessage } from '../../../testing/make-message.ts'
import { makeReply, queueReply } from '../../../testing/make-reply.ts'
import { removeAnsweredBy } from '../answers.ts'
import { editReplyDraft, recordReplyCheck, removeReplyDraft, replyDraftKey } from '../reply-queue.ts'
import { loadReplySettings, saveReplySettings } from '../reply-settings.ts'
import { useReplyDrafts } from '../reply-status.ts'
import { decodeReplyDraft, encodeReplyDraft } from './codec.ts'
import { liftSyncPause, syncReplyDrafts } from './sync-reply-drafts.ts'

provideDemoBridge(createDemoBridge)
const pull = vi.spyOn(getBridge().sync, 'pull')
const push = vi.spyOn(getBridge().sync, 'push')

let email: string
/** The service, as another device reaches it. */
let service: Bridge['sync']
/**
 * The callback reads `email` when it is called, so assigning another address later signs in as
 * someone else on the same service.
 */
const emptyService = () => createDemoSync(async () => ({ signedIn: true, email, plan: 'free', quota: null }))
/**
 * The id, version and edits are there for the type alone, as encoding strips them.
 */
const item = (uid: number, text = 'Yes.') =>
  encodeReplyDraft({ ...makeReply(uid, { text }), id: '', version: 0, edits: 0 })
/**
 * Lists items in the order in which the service returns them; one that is pushed again moves to
 * the end. The settings item can't be decoded as a draft and shows up as undefined.
 */
const held = async () => {
  const page = await service.pull('', 0)
  return page.ok ? page.items.map(({ deleted, data }) => (deleted ? 'deleted' : decodeReplyDraft(data)?.text)) : []
}
const texts = async () => (await db.replyDrafts.orderBy('date').toArray()).map(({ text }) => text)

beforeEach(async () => {
  await clearDatabase()
  // The pause lives in a module variable, so one left by a failure would make the next test's sync
  // return without asking.
  liftSyncPause()
  email = 'me@example.org'
  service = emptyService()
  // The arrow functions look up `service` at each call, so a test can replace it midway. The reset
  // also clears the call counts.
  pull.mockReset().mockImplementation((kind, since) => service.pull(kind, since))
  push.mockReset().mockImplementation((kind, changes) => service.push(kind, changes))
})

test('an item gives back its draft, and nothing without a recipient', () => {
  expect(decodeReplyDraft(item(1))).toEqual(makeReply(1))
  expect(decodeReplyDraft({ ...item(1), to: [{ email: 'ann' }] })).toBeUndefined()
})

test('a deletion beats unsent edits, which beat pulled data, which beats a clean copy', async () => {
  const [gone, edited, clean] = [await queueReply(1), await queueReply(2), await queueReply(3)]
  await syncReplyDrafts()
  // Goes past this device, which learns of these three changes only with its next sync.
  await service.push('', [
    { key: gone.id, deleted: true },
    { key: edited.id, data: item(2, 'There') },
    { key: clean.id, data: item(3, 'There') }
  ])
  for (const { id } of [gone, edited]) await editReplyDraft(id, 'Here')
  await syncReplyDrafts()
  expect(await texts()).toEqual(['Here', 'There'])
  // The edited draft first loses to nothing, then goes out in the same run, which puts 'Here'
  // behind the pulled 'There'.
  expect(await held()).toEqual(['deleted', 'There', 'Here'])
})

test('what the user has typed on another device beats what only the AI has written here', async () => {
  const { id } = await queueReply(1)
  // Only updated_at moves on, which makes the text count as typed. The draft here hasn't been
  // synced yet, so it gives way.
  await service.push('', [{ key: id, data: { ...item(1, 'Typed there'), updated_at: 2 } }])
  await syncReplyDrafts()
  expect([await texts(), await held()]).toEqual([['Typed there'], ['Typed there']])
})

test('a typed text that only the AI’s older one has replaced on the service comes back there', async () => {
  const { id } = await queueReply(1)
  await editReplyDraft(id, 'Typed here', 50)
  await syncReplyDrafts()
  // Written at 49, before the edit at 50, so the typed words stay, count as edited once more and
  // go back in the same run. The text from 51 below is newer than the edit and replaces it.
  await service.push('', [{ key: id, data: { ...item(1), created_at: 49, updated_at: 49 } }])
  await syncReplyDrafts()
  expect([await texts(), await held()]).toEqual([['Typed here'], ['Typed here']])
  await service.push('', [{ key: id, data: { ...item(1, 'Written again'), created_at: 51, updated_at: 51 } }])
  await syncReplyDrafts()
  expect(await texts()).toEqual(['Written again'])
})

test.each([
  ['here', 'works', removeAnsweredBy],
  ['here', 'is out of reach', removeAnsweredBy],
  ['with another program', 'works', dropAnsweredDrafts],
  ['with another program', 'is out of reach', dropAnsweredDrafts]
])('words typed elsewhere outlive the answer to a later mail, %s, while the service %s', async (_, state, tidy) => {
  useFolders.setState({ lists: { account: { status: 'ready', folders: orderFolders(DEMO_FOLDERS) } } })
  const { id, messageId, to } = await queueReply(1)
  await syncReplyDrafts()
  await service.push('', [{ key: id, data: { ...item(1, 'Typed there'), updated_at: 2 } }])
  // The answer is to a later mail and names the draft's own mail only among its references.
  const later = { inReplyTo: '<later@example.org>', references: [messageId, '<later@example.org>'] }
  const answer = makeMessage({ uid: 2, folder: 'Sent', to, ...later })
  await putMessages(db, [answer])
  // Fails a single pull; the ones after it reach the service again.
  if (state !== 'works') pull.mockResolvedValueOnce({ ok: false, reason: 'failed' })
  await tidy(answer)
  await syncReplyDrafts()
  expect([await texts(), await held()]).toEqual([['Typed there'], ['Typed there']])
})

test('a mail that was dealt with here gets no draft from elsewhere, and loses it there', async () => {
  const key = await replyDraftKey('me@example.org', '<1@example.org>')
  await removeReplyDraft(key)
  // A later check of the same mail doesn't open it again: the pulled draft is turned away and its
  // deletion goes out.
  await recordReplyCheck(key, 'optional')
  await service.push('', [{ key, data: item(1) }])
  await syncReplyDrafts()
  expect([await texts(), await held()]).toEqual([[], ['deleted']])
})

test('what is typed during a push goes with the next run', async () => {
  const { id } = await queueReply(1)
  // Types after the batch was read but before the service gets it. The batch still says 'Yes.',
  // and a key goes out once a run, so 'Later' has to wait.
  push.mockImplementationOnce((kind, changes) => editReplyDraft(id, 'Later').then(() => service.push(kind, changes)))
  await syncReplyDrafts()
  expect(await held()).toEqual(['Yes.'])
  await syncReplyDrafts()
  expect(await held()).toEqual(['Later'])
})

test('drafts go in batches, without one that is too large', async () => {
  // So many recipients make the encoded draft longer than one item may be. It is skipped without
  // holding up the rest.
  await queueReply(0, { to: Array.from({ length: 3000 }, (_, index) => ({ email: `person${index}@example.org` })) })
  await db.replyDrafts.bulkPut(
    Array.from({ length: 130 }, (_, uid) => ({ ...makeReply(uid), id: `k${uid}`, version: 0, edits: 1 }))
  )
  await syncReplyDrafts()
  // The first batch stops at 100 changes and the second takes the other 30. A third look finds
  // nothing, so no empty push follows.
  expect(push.mock.calls.map(([, changes]) => changes.length)).toEqual([100, 30])
  expect(useReplyDrafts.getState().sync.state).toBe('synced')
})

test('another account gets the drafts but keeps its settings; a service that has lost all gets all again', async () => {
  await queueReply(1)
  await saveReplySettings({ tone: 'casual' })
  await syncReplyDrafts()
  email = 'other@example.org'
  await service.push('', [{ key: 'settings', data: { enabled: true, tone: 'formal' } }])
  await syncReplyDrafts()
  // The undefined entry is the settings item. Adopting the account set the local settings back to
  // version 0 without edits, so the pulled 'formal' replaced 'casual' before anything was pushed.
  expect(await held()).toEqual([undefined, 'Yes.'])
  expect(await loadReplySettings()).toMatchObject({ settings: { tone: 'formal' }, autoSince: expect.any(Number) })

  // The address stays the same and only the stored items are gone. The settings lead again because
  // a push puts them before drafts.
  service = emptyService()
  await syncReplyDrafts()
  expect(await held()).toEqual([undefined, 'Yes.'])
})

test.each([
  ['unavailable', { state: 'unavailable' }, 1],
  ['rate', { state: 'error', error: 'rate' }, 1],
  ['too-large', { state: 'error', error: 'failed' }, 2]
] as const)('after "%s" the status is %j, and two runs ask %i times', async (reason, status, asked) => {
  pull.mockResolvedValue({ ok: false, reason })
  await syncReplyDrafts()
  await syncReplyDrafts()
  expect(useReplyDrafts.getState().sync).toMatchObject(status)
  // Where 1 is expected, the first failure set a pause and the second run ended before its pull.
  expect(pull).toHaveBeenCalledTimes(asked)
})
