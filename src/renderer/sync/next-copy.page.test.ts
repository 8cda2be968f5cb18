import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  addMailbox,
  connectGmail,
  connectRealMail,
  deliverTo,
  gmailMailbox,
  renumber
} from '../../../e2e/page/real-mail.ts'
import type { Insight } from '../../shared/insight.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { loadFolders, useFolders } from '../mailbox/folders.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import { patchMessage } from '../store/patch-messages.ts'
import { saveDigest } from '../store/save-digest.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { moveMessages } from './move-messages.ts'
import { syncAll } from './sync-all.ts'
import { syncFolder } from './sync-folders.ts'
import { flushPendingMoves } from './undo-window.ts'

const bridge = connectRealMail()
let account: MailAccount

beforeEach(async () => {
  await clearDatabase()
  useFolders.setState({ lists: {} })
})
afterEach(async () => {
  vi.restoreAllMocks()
  await flushPendingMoves()
  useUi.setState({ toasts: [] })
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

const rowsIn = (folder: string) => db.messages.where('folder').equals(folder).sortBy('uid')
const rowIn = async (folder: string) => (await rowsIn(folder))[0] as MessageRow
const sync = (folder: string) => syncFolder({ accountId: account.id, folder })
const store = async (row: MessageRow) => saveDigest(db, row, digest, { replace: false, discoveries: 0 })

/** All that belongs to the row, as the user would miss it. */
async function known({ id, labels, category, pinnedAt }: MessageRow): Promise<object> {
  const todos = await db.todos.where('mailId').equals(id).toArray()
  const { summary } = (await db.insights.get(id)) ?? {}
  return { labels, category, pinnedAt, summary, todos: todos.map(({ title }) => title) }
}
const ALL = { labels: ['food'], category: 'updates', pinnedAt: 5, summary: ['Lunch?'], todos: ['Book a table'] }

async function receiveKnown(): Promise<MessageRow> {
  account = await addMailbox(bridge)
  await deliverTo(account, { subject: 'Lunch' })
  await syncAll()
  await loadFolders(account.id)
  const row = await rowIn(INBOX)
  await store(row)
  await patchMessage(db, row.id, { pinnedAt: 5 })
  expect(await known(await rowIn(INBOX))).toEqual(ALL)
  return rowIn(INBOX)
}

test('a mail takes all that is known of it to the archive and back, and leaves nothing behind', async () => {
  await moveMessages([await receiveKnown()], 'archive')
  await sync('Archive')
  expect(await known(await rowIn('Archive'))).toEqual(ALL)
  await moveMessages([await rowIn('Archive')], 'inbox')
  await syncAll()
  expect(await known(await rowIn(INBOX))).toEqual(ALL)
  expect([await db.mailMetadata.count(), await db.insights.count(), await db.todos.count()]).toEqual([0, 1, 1])
})

test('the same when a phone moves it, there and back between two looks', async () => {
  const { uid, uidValidity } = await receiveKnown()
  await bridge.mail.move({ accountId: account.id, folder: INBOX, uids: [uid], uidValidity, target: 'archive' })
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
  expect((await rowsIn(INBOX)).map((row) => row.uid)).not.toContain(uid)
  expect(await known(await rowIn(INBOX))).toEqual(ALL)
})

test('the same when its folder is numbered anew', async () => {
  const { uidValidity } = await receiveKnown()
  await renumber(account)
  await syncAll()
  const row = await rowIn(INBOX)
  expect(row.uidValidity).not.toBe(uidValidity)
  expect(await known(row)).toEqual(ALL)
})

test('a copy that was there first keeps its own marks, and takes the rest only when the other has left for good', async () => {
  const row = await receiveKnown()
  const copy = { ...row, id: `${account.id}:Archive:1:9`, folder: 'Archive', uid: 9, uidValidity: 1, labels: ['own'] }
  const { pinnedAt: _, ...unpinned } = copy
  await db.messages.put({ ...unpinned, category: 'important' })

  await moveMessages([row], { path: 'Elsewhere' }, { undoable: true })
  expect(await known(await rowIn('Archive'))).toMatchObject({ summary: undefined, todos: [] })
  useUi.getState().toasts[0]?.action?.run()
  await expect.poll(() => rowsIn(INBOX)).toHaveLength(1)
  expect(await known(await rowIn(INBOX))).toEqual(ALL)

  await moveMessages([row], 'trash')
  expect(await known(await rowIn('Archive'))).toEqual({ ...ALL, labels: ['own'] })
})

test('a copy that somebody else makes gets the summary and takes nothing away; one that only poses as it gets none', async () => {
  const { id, messageId, date, from } = await receiveKnown()
  await db.messages.update(id, { receivedAt: 60_000 })
  const source = { messageId, date: new Date(date), from: from.email, subject: 'Lunch' }
  await deliverTo(account, source, { mailbox: 'Archive' })
  await sync('Archive')
  const posing = await rowIn('Archive')
  expect(await known(posing)).toMatchObject({ summary: undefined, labels: [], todos: [] })

  await db.messages.update(id, { receivedAt: posing.receivedAt })
  await db.messages.delete(posing.id)
  await db.syncStates.delete([account.id, 'Archive'])
  await sync('Archive')
  expect(await known(await rowIn('Archive'))).toEqual({ ...ALL, todos: [] })
  expect(await known(await rowIn(INBOX))).toEqual(ALL)
})

test.for(['IMAP', 'Gmail'])('a summary that comes after its mail has moved is not lost on %s', async (server) => {
  const receive = async () => {
    if (server === 'IMAP') {
      account = await addMailbox(bridge)
      await deliverTo(account, { subject: 'Lunch' })
    } else {
      account = await connectGmail()
      await gmailMailbox(account).add({ subject: 'Lunch' })
    }
    await syncAll()
  }
  const archive = server === 'IMAP' ? 'Archive' : 'ALL_MAIL'
  const summarized = { ...ALL, pinnedAt: undefined }
  await receive()
  const row = await rowIn(INBOX)

  await moveMessages([row], 'archive', { undoable: true })
  await store(row)
  useUi.getState().toasts.at(-1)?.action?.run()
  await expect.poll(() => rowsIn(INBOX)).toHaveLength(1)
  expect(await known(await rowIn(INBOX))).toEqual(summarized)

  await clearDatabase()
  await receive()
  const other = (await rowsIn(INBOX)).at(-1) as MessageRow
  await moveMessages([other], 'archive')
  await store(other)
  await sync(archive)
  const copies = await rowsIn(archive)
  const copy = copies.find(({ messageId }) => messageId === other.messageId) as MessageRow
  expect(await known(copy)).toEqual(summarized)

  // The copy is here before the answer.
  await db.insights.clear()
  await db.todos.clear()
  await db.mailMetadata.clear()
  await store(other)
  expect((await known(copy)) as { summary: unknown }).toMatchObject({ summary: ['Lunch?'], todos: ['Book a table'] })
})
