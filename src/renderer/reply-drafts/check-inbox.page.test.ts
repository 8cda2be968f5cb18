import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { TASK_PAYLOADS } from '../../main/ai/tasks/task-payloads.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { useCompose } from '../composer/compose-store.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { DEMO_FOLDERS } from '../demo/people.ts'
import { saveReplySettings } from '../insights/replies/reply-settings.ts'
import { useReplyDrafts } from '../insights/replies/reply-status.ts'
import { useFolders } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { StoredMessage } from '../store/message-row.ts'
import { putMessages } from '../store/messages.ts'
import { moveMessages } from '../sync/move-messages.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { makeReply, queueReply } from '../testing/make-reply.ts'
import { until } from '../testing/until.ts'
import { checkInboxForReplies, checkInboxNow, checkNewMail } from './check-inbox.ts'
import { dropAnsweredDrafts } from './drop-answered.ts'
import { editReplyDraftInComposer } from './reply-actions.ts'
import { startReplyDrafts } from './start-reply-drafts.ts'

provideDemoBridge(createDemoBridge)
const draftReply = vi.spyOn(getBridge().ai, 'draftReply')
const listFolders = vi.spyOn(getBridge().mail, 'listFolders')
vi.spyOn(getBridge().sync, 'pull').mockResolvedValue({ ok: false, reason: 'off' })
for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})

const START = Date.now() - 3_600_000
const NEEDED = { need: 'needed', reason: 'Ann asks.', draft: 'Yes.' } as const
const mail = (uid: number, fields: Partial<StoredMessage> = {}) => makeMessage({ uid, date: START + uid, ...fields })
const receive = (...mails: readonly StoredMessage[]) => putMessages(db, mails)
const ownAnswer = (uid: number, folder: string) =>
  mail(uid + 100, { folder, from: { email: 'me@example.org' }, to: [mail(uid).from], inReplyTo: mail(uid).messageId })
const byHand = () => checkInboxForReplies({ manual: true })
const toasts = () => useUi.getState().toasts.map(({ message }) => message)
const waiting = async () => (await db.replyDrafts.orderBy('date').toArray()).map(({ subject }) => subject)

beforeEach(async () => {
  await clearDatabase()
  await saveReplySettings({ enabled: true }, START)
  useApp.setState({
    accounts: [{ id: 'account', email: 'me@example.org', displayName: 'Mara' } as MailAccount],
    ai: { signedIn: true, email: 'me@example.org', plan: 'free', quota: null }
  })
  useUi.setState({ toasts: [] })
  useFolders.setState({ lists: {} })
  draftReply.mockReset().mockResolvedValue(NEEDED)
  listFolders.mockReset().mockResolvedValue([...DEMO_FOLDERS])
})

test('a pass counts requests, newest first, and only one by hand looks further back than the switch', async () => {
  const people = Array.from({ length: 12 }, (_, index) => mail(index + 1))
  const lists = Array.from({ length: 15 }, (_, index) => mail(index + 20, { hasListUnsubscribe: true }))
  await receive(mail(0, { date: START - 1 }), ...people, ...lists)
  expect(await checkInboxForReplies()).toEqual({ drafted: 10, asked: 10 })
  expect((await waiting())[0]).toBe('Message 3')
  expect(await checkInboxForReplies()).toEqual({ drafted: 2, asked: 2 })
  expect(await byHand()).toEqual({ drafted: 1, asked: 1 })
})

test('a pass heeds what the user changes meanwhile, and ends when drafting is switched off, but not one by hand', async () => {
  await receive(mail(1), mail(2), mail(3), mail(4))
  const changes = [{ tone: 'formal' }, { enabled: false }] as const
  draftReply.mockImplementation(() =>
    saveReplySettings(changes[draftReply.mock.calls.length - 1] ?? {}).then(() => NEEDED)
  )
  expect(await checkInboxForReplies()).toEqual({ drafted: 2, asked: 2 })
  expect(draftReply.mock.calls.map(([{ tone }]) => tone)).toEqual(['auto', 'formal'])
  expect(await byHand()).toEqual({ drafted: 2, asked: 2 })
})

test('an optional reply is asked for again once such replies are wanted', async () => {
  await receive(mail(1))
  draftReply.mockImplementation(async ({ optional }) => ({ need: 'optional', reason: '', draft: optional ? 'Ta' : '' }))
  expect([await byHand(), await byHand()].map(({ asked }) => asked)).toEqual([1, 0])
  await saveReplySettings({ scope: 'all' })
  expect(await byHand()).toEqual({ drafted: 1, asked: 1 })
})

test('no single mail stops a pass, and one that fails twice is left alone', async () => {
  const crowd = Array.from({ length: 1200 }, (_, index) => ({ email: `${index}@example.org` }))
  await receive(mail(1), mail(2, { to: crowd, cc: crowd }), mail(50))
  draftReply.mockImplementation(async (request) => {
    if (request.mail.subject === 'Message 50') throw new Error('Invalid reply draft request at mail.date: no number')
    expect(TASK_PAYLOADS.draftReply.safeParse([request]).success).toBe(true)
    return NEEDED
  })
  expect(await byHand()).toEqual({ drafted: 2, asked: 3 })
  await checkInboxNow()
  expect(toasts()).toEqual(['Pelliwick could not check this email for a reply.'])
  expect(await byHand()).toEqual({ drafted: 0, asked: 0 })
})

test('a reply that takes too long stops a pass, and for a day it holds up no other and is tried only by hand', async () => {
  await receive(mail(1), mail(2))
  draftReply.mockImplementation(async ({ mail }) =>
    mail.subject === 'Message 2' ? { failed: 'Too slow.', tooSlow: true } : NEEDED
  )
  expect(await checkInboxForReplies()).toEqual({ drafted: 0, asked: 1, problem: 'Too slow.' })
  expect(await checkInboxForReplies()).toEqual({ drafted: 1, asked: 1 })
  await receive(mail(0))
  expect(await byHand()).toEqual({ drafted: 1, asked: 2, problem: 'Too slow.' })
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 24 * 3_600_000)
  onTestFinished(() => void vi.mocked(Date.now).mockRestore())
  expect((await checkInboxForReplies()).asked).toBe(1)
})

test('a full queue stops a pass before it asks', async () => {
  await receive(mail(1))
  const foreign = makeReply(2, { account: 'elsewhere@example.org' })
  await db.replyDrafts.bulkPut(
    Array.from({ length: 50 }, (_, id) => ({ ...foreign, id: `${id}`, version: 1, edits: 0 }))
  )
  await checkInboxNow()
  const full = '50 replies are waiting. Send or discard some, and Pelliwick will write more.'
  expect([toasts(), useReplyDrafts.getState().problem, draftReply.mock.calls]).toEqual([[full], full, []])
})

test('a pass that the AI has stopped is taken up again without new mail', async () => {
  await receive(mail(1))
  draftReply.mockRejectedValueOnce(new Error('Too many requests.'))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await checkNewMail()
  vi.advanceTimersByTime(2 * 60_000)
  vi.useRealTimers()
  await until(async () => (await waiting()).length === 1)
})

test('mail that is answered while the AI writes gets no draft', async () => {
  await receive(mail(1))
  draftReply.mockImplementation(() =>
    receive(mail(1, { flags: { seen: true, flagged: false, answered: true } })).then(() => NEEDED)
  )
  expect(await byHand()).toEqual({ drafted: 0, asked: 1 })
})

test('syncs during a run add a pass to it, and it is announced once', async () => {
  await receive(mail(1))
  const joined: Promise<void>[] = []
  draftReply.mockImplementationOnce(async () => {
    await receive(mail(2))
    joined.push(checkNewMail(), checkNewMail())
    return NEEDED
  })
  await checkNewMail()
  await Promise.all(joined)
  expect(toasts()).toEqual(['2 replies drafted for you'])
})

test('an answer that was sent elsewhere ends the matter; one that was only begun never does', async () => {
  await receive(...[1, 2, 3, 4].map((uid) => mail(uid)))
  await receive(ownAnswer(1, 'Sent'), ownAnswer(2, 'Drafts'), ownAnswer(3, 'Sent'), ownAnswer(4, 'Drafts'))
  for (const uid of [1, 2]) await queueReply(uid)

  listFolders.mockRejectedValue(new Error('offline'))
  expect([await dropAnsweredDrafts(), (await byHand()).asked]).toEqual([0, 0])
  listFolders.mockResolvedValue([...DEMO_FOLDERS])
  await byHand()
  expect(await waiting()).toEqual(['Message 2', 'Message 4'])
})

test('no reply waits for mail that was deleted or reported as spam, unless someone has begun it', async () => {
  vi.spyOn(getBridge().mail, 'move').mockResolvedValue()
  onTestFinished(startReplyDrafts())
  await receive(...[1, 2, 3, 4, 5].map((uid) => mail(uid)))
  for (const uid of [1, 2, 3, 4]) await queueReply(uid, uid === 3 ? { updatedAt: 2 } : {})
  await editReplyDraftInComposer((await queueReply(5)).id)
  await moveMessages([mail(4)], 'archive')
  await moveMessages([mail(1), mail(5)], 'trash')
  await moveMessages([mail(2), mail(3)], 'junk')
  await expect.poll(waiting).toEqual(['Message 3', 'Message 4', 'Message 5'])
  useCompose.getState().close()
})

test('three people who ask in one conversation each get a draft, and who asks twice gets one', async () => {
  const asks = (uid: number, name: string) =>
    mail(uid, { from: { email: `${name}@example.org` }, references: [mail(1).messageId] })
  await receive(mail(1), asks(2, 'bob'), asks(3, 'cy'), asks(4, 'bob'))
  await byHand()
  expect(await waiting()).toEqual(['Message 1', 'Message 3', 'Message 4'])
})

test('who has had a copy of the user’s later letter waits for none', async () => {
  const bob = { email: 'bob@example.org' }
  const references = [mail(1).messageId]
  const answer = { folder: 'Sent', from: { email: 'me@example.org' }, to: [bob], cc: [mail(1).from] }
  await receive(mail(1), mail(2, { from: bob, references }))
  await receive(mail(3, { ...answer, inReplyTo: mail(2).messageId, references: [...references, mail(2).messageId] }))
  await byHand()
  expect(await waiting()).toEqual([])
})

test('a mail that came to two mailboxes is asked about once, and answered from the one that it was written to', async () => {
  const own = useApp.getState().accounts
  const other = { id: 'other', email: 'mara@example.com', displayName: 'Mara' } as MailAccount
  useApp.setState({ accounts: [...own, other] })
  draftReply.mockResolvedValue(NEEDED)
  const emails = [...own, other].map(({ email }) => email)
  for (const uid of [1, 2, 3, 4]) {
    const to = [{ email: emails[uid % 2] ?? '' }]
    const { messageId, date } = mail(uid)
    await receive(mail(uid, { to }), mail(uid + 10, { to, messageId, date, accountId: 'other' }))
  }
  expect([await byHand(), await byHand()].map(({ asked }) => asked)).toEqual([4, 0])
  const answered = await db.replyDrafts.orderBy('date').toArray()
  expect(answered.map(({ account }) => account)).toEqual([1, 2, 3, 4].map((uid) => emails[uid % 2]))
  // The other copy may come later, or never. This one is quoted meanwhile, but its thread is its own mailbox's.
  await receive(mail(5, { to: [{ email: other.email }], gmailThreadId: 'thread' }))
  await byHand()
  const last = await db.replyDrafts.orderBy('date').last()
  await editReplyDraftInComposer(last?.id ?? '')
  const { draft } = useCompose.getState()
  expect(draft).toMatchObject({ accountId: 'other', sourceMailId: mail(5).id })
  expect(draft).not.toHaveProperty('gmailThreadId')
})
