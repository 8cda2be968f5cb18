/*
 * Checks that what is stored about a mail (labels, category, pin, summary, and the to-dos, chats
 * and forwards that point at it) ends up at its next copy when the mail changes folder or number.
 * Every test calls receiveKnown, which sets the shared `account` and builds one mail with all of
 * that attached. The mail is then moved, either by moveMessages or straight through the bridge,
 * folders are synced, and known is compared with ALL. The helper `sync` reads `account`, so it
 * works only after receiveKnown. Database and UI state are shared too, which is why the hooks
 * reset them around each test.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { addMailbox, connectRealMail, deliverTo, renumber } from '../../../e2e/page/real-mail.ts'
import type { Insight } from '../../shared/insight.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { forgetAccount } from '../accounts/forget-removed-accounts.ts'
import { createForward } from '../composer/create-draft.ts'
import { MailFollower } from '../dashboard/figures/mail-follower.ts'
import { pickBestInsight } from '../dashboard/figures/mail-tally.ts'
import { insightFacts } from '../insights/digests/ai-summaries.ts'
import { loadFolders, useFolders } from '../mailbox/folders.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import { inherit } from '../store/next-copy.ts'
import { patchMessage } from '../store/patch-messages.ts'
import { saveDigest } from '../store/save-digest.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { followMovedMail } from './follow-moves.ts'
import { mailUnderway } from './mail-underway.ts'
import { moveMessages } from './move-messages.ts'
import { syncAll } from './sync-all.ts'
import { syncFolder } from './sync-folders.ts'
import { flushPendingMoves } from './undo-window.ts'

const bridge = connectRealMail()
let account: MailAccount

beforeEach(async () => {
  await clearDatabase()
  // The folder lists live outside the database, so clearDatabase doesn't reach them.
  useFolders.setState({ lists: {} })
})
afterEach(async () => {
  vi.restoreAllMocks()
  // An undoable move may still be held back when a test ends. Sent now, it can't run into the next
  // test.
  await flushPendingMoves()
  useUi.setState({ toasts: [], selectedMailId: null })
})

const insight: Insight = {
  mailId: '',
  summary: ['Lunch?'],
  links: [],
  language: 'en',
  isSpam: false,
  category: 'updates',
  labels: ['food'],
  generatedAt: 1,
  source: 'claude'
}
const digest = { insight, todos: [{ title: 'Book a table', priority: 'low', dueAt: null }] } as const

/**
 * Sorted by uid, so index 0 is the lowest number and a mail that was delivered later comes after
 * it.
 */
const rowsIn = (folder: string) => db.messages.where('folder').equals(folder).sortBy('uid')
/**
 * The cast hides undefined for an empty folder; known then throws as it takes the row apart, so a
 * copy that never came fails the test.
 */
const rowIn = async (folder: string) => (await rowsIn(folder))[0] as MessageRow
const sync = (folder: string) => syncFolder({ accountId: account.id, folder })
const store = async (row: MessageRow) => saveDigest(db, row, digest, { replace: false, discoveries: 0 })

/** All that belongs to the row, as the user would miss it. */
async function known({ id, folder, uid, labels, category, pinnedAt }: MessageRow): Promise<object> {
  const todos = await db.todos.where('mailId').equals(id).toArray()
  const chats = await db.assistantChats.filter(({ mails }) => mails.m1?.mailId === id).toArray()
  // A forward counts only if id, folder and uid all name this row. One that still held the uid
  // from before a move would drop out of `pointing`.
  const forwards = await db.drafts
    .filter(
      ({ sourceMailId, forwardOf }) => sourceMailId === id && forwardOf?.folder === folder && forwardOf.uid === uid
    )
    .toArray()
  const { summary } = (await db.insights.get(id)) ?? {}
  // To-dos and chats have a title, drafts only a subject. The order is to-dos, chats, forwards,
  // which POINTING has to match.
  const pointing = [...todos, ...chats, ...forwards].map((each) => ('title' in each ? each.title : each.subject))
  return { labels, category, pinnedAt, summary, pointing }
}
const POINTING = ['Book a table', 'A chat', 'Fwd: Lunch']
/**
 * Label, category, summary and to-do come from `digest`; the pin, the chat and the forward are
 * added by receiveKnown.
 */
const ALL = { labels: ['food'], category: 'updates', pinnedAt: 5, summary: ['Lunch?'], pointing: POINTING }

async function receiveKnown(): Promise<MessageRow> {
  account = await addMailbox(bridge)
  await deliverTo(account, { subject: 'Lunch' })
  await syncAll()
  await loadFolders(account.id)
  const row = await rowIn(INBOX)
  await store(row)
  await patchMessage(db, row.id, { pinnedAt: 5 })
  const mails = { m1: { mailId: row.id, subject: row.subject, from: row.from, date: row.date } }
  await db.assistantChats.put({ id: 'chat', title: 'A chat', createdAt: 1, updatedAt: 1, turns: [], mails })
  const draft = createForward(account.id, row)
  await db.drafts.put({ ...draft, attachments: [], updatedAt: 1 })
  // Proves the setup itself, so that a later mismatch can only come from the move.
  expect(await known(await rowIn(INBOX))).toEqual(ALL)
  // Read again, because `row` dates from before the labels and the pin were written.
  return rowIn(INBOX)
}

test('a mail takes all that is known of it to the archive and back, and leaves nothing behind', async () => {
  await moveMessages([await receiveKnown()], 'archive')
  await sync('Archive')
  expect(await known(await rowIn('Archive'))).toEqual(ALL)
  await moveMessages([await rowIn('Archive')], 'inbox')
  await syncAll()
  expect(await known(await rowIn(INBOX))).toEqual(ALL)
  // Nothing is left waiting for a next copy, and after two moves there is still one insight and
  // one to-do, not one for each id the mail has had.
  expect([await db.mailMetadata.count(), await db.insights.count(), await db.todos.count()]).toEqual([0, 1, 1])
})

test('the same when a phone moves it, there and back between two looks', async () => {
  const { uid, uidValidity } = await receiveKnown()
  // Goes past moveMessages, so the renderer hears nothing of the move, just as when another device
  // makes it.
  await bridge.mail.move({ accountId: account.id, folder: INBOX, uids: [uid], uidValidity, target: 'archive' })
  // Asked of the bridge and not stored: it only yields the uid in the archive, which the way back
  // needs.
  const away = await bridge.mail.sync({ accountId: account.id, folder: 'Archive' })
  const uids = away.messages.map((message) => message.uid)
  await bridge.mail.move({
    accountId: account.id,
    folder: 'Archive',
    uids,
    uidValidity: away.uidValidity,
    target: 'inbox'
  })
  await syncAll()
  // The mail has come back under a new uid. Without this check the next one could pass on the old
  // row, never replaced.
  expect((await rowsIn(INBOX)).map((row) => row.uid)).not.toContain(uid)
  expect(await known(await rowIn(INBOX))).toEqual(ALL)
})

test('the same when a phone archives it, though nobody opens the archive here', async () => {
  // followMovedMail answers the function that stops it, and onTestFinished calls that.
  onTestFinished(followMovedMail())
  const { uid, uidValidity } = await receiveKnown()
  await bridge.mail.move({ accountId: account.id, folder: INBOX, uids: [uid], uidValidity, target: 'archive' })
  await syncAll()
  // No test code syncs the archive here, so the row can only come from the follower, some time
  // after syncAll.
  await expect.poll(() => rowsIn('Archive')).toHaveLength(1)
  expect(await known(await rowIn('Archive'))).toEqual(ALL)
})

test('the same when a phone puts it into another folder that was opened here', async () => {
  onTestFinished(followMovedMail())
  const { uid, uidValidity } = await receiveKnown()
  // Gives the folder a checkpoint and a first row. The moved mail then gets the higher uid and
  // stands at index 1 below.
  await deliverTo(account, { subject: 'Older' }, { mailbox: 'Clients' })
  await sync('Clients')
  await bridge.mail.move({
    accountId: account.id,
    folder: INBOX,
    uids: [uid],
    uidValidity,
    target: { path: 'Clients' }
  })
  await syncAll()
  await expect.poll(() => rowsIn('Clients'), { timeout: 5000 }).toHaveLength(2)
  expect(await known((await rowsIn('Clients'))[1] as MessageRow)).toEqual(ALL)
})

test('who has the trash open sees what goes there', async () => {
  onTestFinished(followMovedMail())
  const row = await receiveKnown()
  onTestFinished(() => useUi.getState().setView({ kind: 'inbox' }))
  await moveMessages([row], 'trash', { undoable: true })
  await loadFolders(account.id)
  useUi.getState().setView({ kind: 'mailbox', role: 'trash' })
  await sync('Trash')
  // The undoable move is still held back, so this sync finds the trash empty. The mail must show
  // up later without another sync from the test, hence the long timeout.
  expect(await rowsIn('Trash')).toEqual([])
  await expect.poll(() => rowsIn('Trash'), { timeout: 10_000 }).toHaveLength(1)
})

test('a snooze outlives a new numbering of the inbox, but not the way to the archive and back', async () => {
  const { id } = await receiveKnown()
  // Only whether the field is carried along matters, not that this time is long past.
  await patchMessage(db, id, { snoozeUntil: 5 })
  await renumber(account)
  await syncAll()
  expect(await rowIn(INBOX)).toHaveProperty('snoozeUntil', 5)
  await moveMessages([await rowIn(INBOX)], 'archive')
  await sync('Archive')
  await moveMessages([await rowIn('Archive')], 'inbox')
  await syncAll()
  expect(await rowIn(INBOX)).not.toHaveProperty('snoozeUntil')
})

test('the overview counts it all the way, with its summary', async () => {
  onTestFinished(followMovedMail())
  const row = await receiveKnown()
  const told: string[] = []
  const follower = new MailFollower({
    onMail({ received }) {
      // One line per report, such as "INBOX true": the folder of the mail's primary copy and
      // whether its best insight is an AI summary. A lost summary would read "INBOX undefined".
      const isSummarized = ({ ids }: (typeof received)[0]) => pickBestInsight(ids, insightFacts.byMailId)?.isAiSummary
      told.push(received.map((mail) => `${mail.primary.folder} ${isSummarized(mail)}`).join())
    },
    onFailure: (error) => told.push(String(error))
  })
  onTestFinished(() => follower.stop())
  const tells = (line: string) => expect.poll(() => told.at(-1)).toBe(line)
  await tells('INBOX true')
  await moveMessages([row], 'archive', { undoable: true })
  await tells('Archive true')
  // Runs the undo of the latest toast, which takes the mail back to the inbox.
  useUi.getState().toasts.at(-1)?.action?.run()
  await tells('INBOX true')
  await moveMessages([await rowIn(INBOX)], 'archive')
  await expect.poll(mailUnderway, { timeout: 5000 }).toEqual([])
  await tells('Archive true')
  // Looks at every report, not just the last: one passing "Archive undefined", or one without the
  // mail, would add a third entry.
  expect([...new Set(told)]).toEqual(['INBOX true', 'Archive true'])
  await moveMessages([await rowIn('Archive')], 'trash')
  await tells('')
})

test('the same when its folder is numbered anew, and the reader goes on showing it', async () => {
  onTestFinished(followMovedMail())
  const { id, uidValidity } = await receiveKnown()
  useUi.setState({ selectedMailId: id })
  await renumber(account)
  await syncAll()
  const row = await rowIn(INBOX)
  // Shows that the row really is a new one, so the selection below had to follow to another id.
  expect(row.uidValidity).not.toBe(uidValidity)
  expect(await known(row)).toEqual(ALL)
  expect(useUi.getState().selectedMailId).toBe(row.id)
})

test('the overview no longer counts what was on its way when its account was removed', async () => {
  const row = await receiveKnown()
  const told: number[] = []
  const follower = new MailFollower({ onMail: ({ received }) => told.push(received.length), onFailure: console.error })
  onTestFinished(() => follower.stop())
  await moveMessages([row], 'archive')
  // Nobody syncs the archive here, so what is counted is a mail on its way, with no row at its
  // target.
  await expect.poll(() => told.at(-1)).toBe(1)
  await forgetAccount(account.id)
  await expect.poll(() => told.at(-1)).toBe(0)
})

test('a copy that was there first keeps its own marks, and takes the rest only when the other has left for good', async () => {
  const row = await receiveKnown()
  const copy = { ...row, id: `${account.id}:Archive:1:9`, folder: 'Archive', uid: 9, uidValidity: 1, labels: ['own'] }
  // The copy starts without a pin, so that a pin of 5 at the end can only have come from the other
  // mail.
  const { pinnedAt: _, ...unpinned } = copy
  await db.messages.put({ ...unpinned, category: 'important' })

  await moveMessages([row], { path: 'Elsewhere' }, { undoable: true })
  // While the move can be undone, the copy in the archive must not take anything.
  expect(await known(await rowIn('Archive'))).toMatchObject({ summary: undefined, pointing: [] })
  useUi.getState().toasts[0]?.action?.run()
  await expect.poll(() => rowsIn(INBOX)).toHaveLength(1)
  expect(await known(await rowIn(INBOX))).toEqual(ALL)

  await moveMessages([row], 'trash')
  // Gone for good, the mail hands over pin, summary and all that points at it. The category turns
  // from "important" to "updates", but the label stays "own".
  expect(await known(await rowIn('Archive'))).toEqual({ ...ALL, labels: ['own'] })
})

test('a mail that came twice stays two, and what is remembered for good is Gmail’s alone', async () => {
  const row = await receiveKnown()
  const { messageId, date, from, receivedAt } = row
  await deliverTo(account, { messageId, date: new Date(date), from: from.email, subject: 'Lunch' })
  await syncAll()
  const second = (await rowsIn(INBOX))[1] as MessageRow
  // With the same arrival time as well, only id, uid and labels are left to tell the two apart.
  await db.messages.update(second.id, { receivedAt })
  await patchMessage(db, second.id, { labels: ['second'] })
  const old = { id: 'old', accountId: account.id, messageId: '', row }
  await db.mailMetadata.bulkPut([
    { ...old, leftAt: 1 },
    { ...old, id: 'on Gmail' }
  ])

  const both = await rowsIn(INBOX)
  await moveMessages(both, 'archive')
  // Of the two older entries, the one with a `leftAt` is dropped and the one without it stays,
  // beside those of the two mails just moved.
  expect((await db.mailMetadata.toCollection().primaryKeys()).sort()).toEqual([...both.map(({ id }) => id), 'on Gmail'])
  const copies = [1, 2].map((uid) => ({
    ...row,
    id: `${account.id}:Archive:1:${uid}`,
    folder: 'Archive',
    uid,
    labels: []
  }))
  await db.messages.bulkPut(copies)
  // Handed over in reverse, yet uid 1 must get "food" and uid 2 "second": the pairing goes by
  // number, not by the order of the argument.
  await db.transaction('rw', db.tables, async () => inherit(db, copies.toReversed()))
  expect((await rowsIn('Archive')).map(({ labels }) => labels)).toEqual([['food'], ['second']])
})

test('a copy that somebody else makes gets the summary and takes nothing away; one that only poses as it gets none', async () => {
  const { id, messageId, date, from } = await receiveKnown()
  // Now the arrival times differ while message id, date, sender and subject agree, which makes the
  // archived mail one that only poses as a copy.
  await db.messages.update(id, { receivedAt: 60_000 })
  const source = { messageId, date: new Date(date), from: from.email, subject: 'Lunch' }
  await deliverTo(account, source, { mailbox: 'Archive' })
  await sync('Archive')
  const posing = await rowIn('Archive')
  expect(await known(posing)).toMatchObject({ summary: undefined, labels: [], pointing: [] })

  await db.messages.update(id, { receivedAt: posing.receivedAt })
  await db.messages.delete(posing.id)
  // Without row and checkpoint the next sync fetches the archive as if for the first time, and the
  // mail is matched anew, now with equal arrival times.
  await db.syncStates.delete([account.id, 'Archive'])
  await sync('Archive')
  // Labels, category, pin and summary are copied, but to-do, chat and forward stay with the inbox
  // mail, which is still there.
  expect(await known(await rowIn('Archive'))).toEqual({ ...ALL, pointing: [] })
  expect(await known(await rowIn(INBOX))).toEqual(ALL)
})

test('a summary that comes after its mail has moved is not lost', async () => {
  const row = await receiveKnown()
  // Labels and pin are in the message row, and chat and forward have their own tables, so those
  // outlast this. Only summary, to-do and remembered entries go.
  const forget = () => Promise.all([db.insights.clear(), db.todos.clear(), db.mailMetadata.clear()])

  await forget()
  await moveMessages([row], 'archive', { undoable: true })
  // The digest is saved under the id the mail had before the move, as with an answer that was
  // asked for earlier.
  await store(row)
  useUi.getState().toasts.at(-1)?.action?.run()
  await expect.poll(() => rowsIn(INBOX)).toHaveLength(1)
  expect(await known(await rowIn(INBOX))).toEqual(ALL)

  await forget()
  await moveMessages([row], 'archive')
  await store(row)
  await sync('Archive')
  expect(await known(await rowIn('Archive'))).toEqual(ALL)

  // The copy is here before the answer.
  await forget()
  await store(row)
  // `row` still names the inbox id, so the digest had to find its way to the archived copy.
  expect(await known(await rowIn('Archive'))).toEqual(ALL)
})
