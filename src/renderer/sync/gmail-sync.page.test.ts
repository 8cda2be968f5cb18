/*
 * Runs the renderer's sync, moves and flag changes against a Gmail mailbox that the tests can
 * change from outside, as a phone would, and then looks at the rows in the local database. Most
 * tests first sync to get a known state, change something on one side or on both, and sync again.
 * Where the order of request and answer matters, an answer is held back until the local changes
 * are made. The bridge is shared by the tests, so the database, the mocks and the toasts are reset
 * around each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  addMailbox,
  connectGmail,
  connectRealMail,
  deliverTo,
  gmailMailbox,
  holdAnswer
} from '../../../e2e/page/real-mail.ts'
import type { Insight } from '../../shared/insight.ts'
import { listedFolders, loadFolders, useFolders } from '../mailbox/folders.ts'
import { listTest } from '../mailbox/list-view.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import { patchMessage } from '../store/patch-messages.ts'
import { saveDigest } from '../store/save-digest.ts'
import { saveInsight } from '../store/save-insight.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { moveMessages } from './move-messages.ts'
import { loadOlderMailIn } from './older-mail.ts'
import { setSeen, setStarred } from './set-flags.ts'
import { syncAll } from './sync-all.ts'
import { syncFolder } from './sync-folders.ts'

const bridge = connectRealMail()

beforeEach(clearDatabase)
// Some tests replace Date.now or a bridge method, and some run the action of the first toast. Left
// in place, either would reach into the next test.
afterEach(() => {
  vi.restoreAllMocks()
  useUi.setState({ toasts: [] })
})

/**
 * One Gmail message has a row for each folder that shows it, so the folder is part of the text.
 * Sorting makes the result independent of the order of the ids.
 */
const places = async () => (await db.messages.toArray()).map(({ folder, subject }) => `${folder}: ${subject}`).sort()
/**
 * Takes the first row of the folder. The cast hides that there may be none, so a test has to make
 * sure that the folder holds the mail it means.
 */
const inFolder = async (folder: string) => (await db.messages.where('folder').equals(folder).toArray())[0] as MessageRow
const todo = {
  id: 'todo',
  title: 'Answer',
  priority: 'low',
  source: 'user',
  done: false,
  suggestedDone: false,
  createdAt: 1,
  updatedAt: 1
} as const

const insight: Insight = {
  mailId: '',
  summary: ['Lunch?'],
  links: [],
  language: 'en',
  isSpam: false,
  category: 'important',
  labels: [],
  generatedAt: 1,
  source: 'claude'
}

// The first message is refused during the first sync of the account, the second during a later
// one. Neither refusal may keep "One" from showing, and neither message may be forgotten.
test('mail that Gmail refuses for a while comes late, in a new account and later', async () => {
  const mailbox = gmailMailbox(await connectGmail())
  await mailbox.add({ subject: 'One' })
  const refused = [await mailbox.add({ subject: 'Two' })]
  await mailbox.refuseSource(refused[0] ?? '', 400)
  await syncAll()
  refused.push(await mailbox.add({ subject: 'Three' }))
  await mailbox.refuseSource(refused[1] ?? '', 400)
  await syncAll()
  expect(await places()).toEqual(['INBOX: One'])

  // Called without a status, it lets the source be read again.
  for (const id of refused) await mailbox.refuseSource(id)
  // Moves the clock an hour ahead, so that what was put off is due. No fake timers are in use, so
  // this changes the date alone and real timeouts go on running.
  vi.setSystemTime(Date.now() + 3_600_000)
  await syncAll()
  vi.useRealTimers()
  expect(await places()).toEqual(['INBOX: One', 'INBOX: Three', 'INBOX: Two'])
})

test('an account that changes from IMAP to the Gmail API keeps what the user did, and nothing that fails', async () => {
  const before = await addMailbox(bridge, 'gmail')
  const lunch = { subject: 'Lunch', messageId: '<lunch@example.org>', date: new Date() }
  await deliverTo(before, lunch)
  await deliverTo(before, { subject: 'Old' }, { mailbox: 'Archive' })
  await syncAll()
  // Gives the account a second IMAP folder with a sync state of its own, so that the end of the
  // test can show that neither its mail nor its state outlives the change.
  await syncFolder({ accountId: before.id, folder: 'Archive' })
  const old = await inFolder(INBOX)
  // Labels, pin, to-do and insight all hang on the id of the IMAP row. The Gmail row has another
  // id, so each has to be carried over.
  await patchMessage(db, old.id, { labels: ['mine'], pinnedAt: 5 })
  await db.todos.put({ ...todo, mailId: old.id })
  await saveInsight(db, { ...insight, mailId: old.id })

  const account = await connectGmail(before)
  expect(account.id).toBe(before.id)
  // The Gmail copy has the subject, Message-ID, date and time of receipt of the IMAP row. Ids
  // can't link the two, so the mail itself has to.
  await gmailMailbox(account).add({ ...lunch, receivedAt: old.receivedAt })
  await syncAll()

  expect(await places()).toEqual(['INBOX: Lunch'])
  const row = await inFolder(INBOX)
  expect(row).toMatchObject({ labels: ['mine'], pinnedAt: 5, gmailMessageId: expect.any(String) })
  expect(await db.todos.get('todo')).toMatchObject({ mailId: row.id })
  expect(await db.insights.get(row.id)).toMatchObject({ summary: ['Lunch?'] })
  // toMatchObject also compares the length of an array: the state of the inbox is the only one
  // left, and that of Archive is gone.
  expect(await db.syncStates.toArray()).toMatchObject([{ folder: INBOX, mailTransport: 'gmail-api' }])
  expect(useUi.getState().toasts).toEqual([])
})

test('Gmail mail follows its labels, whoever changes them', async () => {
  const account = await connectGmail()
  const mailbox = gmailMailbox(account)
  const id = await mailbox.add({ subject: 'Lunch' })
  const other = await mailbox.add({ subject: 'Trashed on the phone' })
  await syncAll()
  await syncFolder({ accountId: account.id, folder: 'ALL_MAIL' })
  // Two messages, each with a row in the inbox and one in All Mail.
  expect(await places()).toHaveLength(4)
  await db.todos.put({ ...todo, mailId: (await inFolder(INBOX)).id })

  // Gmail has no label for read mail: taking UNREAD away is what marks it as seen. Without INBOX
  // the message is archived and keeps its row in All Mail, while TRASH takes the other message out
  // of both folders.
  await mailbox.changeLabels(id, { removeLabelIds: [INBOX, 'UNREAD'] })
  await mailbox.changeLabels(other, { addLabelIds: ['TRASH'] })
  await syncAll()
  expect(await places()).toEqual(['ALL_MAIL: Lunch'])
  const kept = await inFolder('ALL_MAIL')
  expect(kept.flags.seen).toBe(true)

  // Deleted for good, the message has no label left to follow, so its last row has to go as well.
  await mailbox.delete(id)
  await syncFolder({ accountId: account.id, folder: 'ALL_MAIL' })
  expect(await places()).toEqual([])
})

// All Mail has not been synced here, so no second row is waiting there when a message leaves the
// inbox. The row has to be made, whether the phone or this app archived the message.
test('what is archived before All Mail was fetched can be found and read there', async () => {
  const account = await connectGmail()
  const mailbox = gmailMailbox(account)
  const archived = await mailbox.add({ subject: 'Archived on the phone', text: 'Hello' })
  const trashed = await mailbox.add({ subject: 'Trashed on the phone' })
  await syncAll()
  await mailbox.changeLabels(archived, { removeLabelIds: [INBOX] })
  await mailbox.changeLabels(trashed, { addLabelIds: ['TRASH'] })
  await mailbox.add({ subject: 'Archived here', text: 'Hello' })
  await syncAll()
  // The other two have left the inbox with the sync before, so this row is "Archived here".
  await saveInsight(db, { ...insight, mailId: (await inFolder(INBOX)).id })
  await moveMessages([await inFolder(INBOX)], 'archive')

  const inArchive = ['ALL_MAIL: Archived here', 'ALL_MAIL: Archived on the phone']
  expect(await places()).toEqual(inArchive)
  const ids = await db.messages.toCollection().primaryKeys()
  // Both tables are read in the order of their ids, so the bodies can be compared with the rows
  // one by one. A row without a body would show in the list but could not be read.
  expect(await db.bodies.toArray()).toMatchObject(ids.map((id) => ({ id, text: expect.stringContaining('Hello') })))
  expect(await db.insights.toArray()).toMatchObject([{ summary: ['Lunch?'] }])
  // The real listing of the folder now brings the same two messages. They have to meet the rows
  // that exist instead of doubling them.
  await syncFolder({ accountId: account.id, folder: 'ALL_MAIL' })
  expect(await places()).toEqual(inArchive)
})

test('the row that stays gets what it lacks, one that comes back has it too, and no summary comes too late', async () => {
  const account = await connectGmail()
  await gmailMailbox(account).add({ subject: 'Lunch' })
  await syncAll()
  await syncFolder({ accountId: account.id, folder: 'ALL_MAIL' })
  const row = await inFolder(INBOX)
  await patchMessage(db, row.id, { pinnedAt: 5 })
  const digest = { insight: { ...insight, category: 'updates', labels: ['food'] }, todos: [] } as const
  // Reads what the user and the assistant have added to the mail. The summary is kept in a table
  // of its own under the id of the row, so it is lost if only the row's fields are copied.
  const known = async (folder: string) => {
    const { id, labels, category, pinnedAt } = await inFolder(folder)
    return { labels, category, pinnedAt, summary: (await db.insights.get(id))?.summary }
  }
  const all = { labels: ['food'], category: 'updates', pinnedAt: 5, summary: ['Lunch?'] }

  await moveMessages([row], 'archive')
  // The digest was asked for with the inbox row, which has left by now. It still has to be saved,
  // on the copy in All Mail.
  await saveDigest(db, row, digest, { replace: false, discoveries: 0 })
  expect(await known('ALL_MAIL')).toEqual(all)
  // The old inbox row is gone, so the mail gets a new one, which has to take labels, category, pin
  // and summary from the copy that stayed.
  await moveMessages([await inFolder('ALL_MAIL')], 'inbox')
  await syncAll()
  expect(await known(INBOX)).toEqual(all)
})

test('what the user does to Gmail mail reaches Gmail, and no answer from before undoes it', async () => {
  const account = await connectGmail()
  const mailbox = gmailMailbox(account)
  await mailbox.add({ subject: 'Lunch' })
  await syncAll()
  await syncFolder({ accountId: account.id, folder: 'ALL_MAIL' })

  // The order matters: the sync is started but not awaited, the changes wait until its answer is
  // there, and the answer is let go before the sync is awaited. Awaiting the sync any earlier
  // would never end.
  const { arrived, letGo } = holdAnswer('mail:sync')
  const syncing = syncAll()
  await arrived
  await setStarred([await inFolder(INBOX)], true)
  await setSeen([await inFolder(INBOX)], true)
  await moveMessages([await inFolder(INBOX)], 'archive')
  letGo()
  await syncing
  // The held answer is from before the three changes. Applied as it is, it would bring the mail
  // back to the inbox, unread and without its star.
  expect(await places()).toEqual(['ALL_MAIL: Lunch'])

  // Now Gmail is asked again, so what is expected below can't come from local changes alone. The
  // labels are exactly STARRED: INBOX and UNREAD have gone on the server too.
  await syncAll()
  await syncFolder({ accountId: account.id, folder: 'ALL_MAIL' })
  const row = await inFolder('ALL_MAIL')
  expect(row.flags).toEqual({ seen: true, flagged: true, answered: false })
  expect(row.gmailLabelIds).toEqual(['STARRED'])

  await moveMessages([row], 'inbox')
  await syncAll()
  expect(await places()).toEqual(['ALL_MAIL: Lunch', 'INBOX: Lunch'])
})

test('older Gmail mail comes page by page', async () => {
  const account = await connectGmail()
  const mailbox = gmailMailbox(account)
  await Promise.all(Array.from({ length: 54 }, () => mailbox.add({})))
  await syncAll()
  const inbox = { accountId: account.id, folder: INBOX }
  expect(await db.messages.count()).toBe(50)
  // The first sync brings 50 of the 54, the next page the other 4. The calls run one after the
  // other, and the last shows that the end of the mail is an empty page and no failure.
  expect([await loadOlderMailIn([inbox]), await loadOlderMailIn([inbox])]).toEqual([{ added: 4 }, { added: 0 }])
  expect(await db.messages.count()).toBe(54)
})

test('the archive holds what was put away, and follows a move and its undo at once', async () => {
  const account = await connectGmail()
  const mailbox = gmailMailbox(account)
  for (const label of [INBOX, 'SENT', 'DRAFT', 'CHAT', 'STARRED']) await mailbox.add({ subject: label }, [label])
  const view = { kind: 'mailbox', role: 'archive' } as const
  // The folder lists have to be loaded first, as listedFolders works out the folders of the view
  // from them.
  await loadFolders(account.id)
  const folders = listedFolders(view, [account.id], useFolders.getState().lists)
  await Promise.all([syncAll(), ...folders.map((folder) => syncFolder(folder))])
  const archive = async () =>
    (await db.messages.toArray()).filter(listTest(view, 'all', '', 0, { folders })).map(({ subject }) => subject)
  // All five messages may be cached, but mail in the inbox, sent mail, drafts and chats don't
  // count as put away.
  expect(await archive()).toEqual(['STARRED'])

  await moveMessages([await inFolder(INBOX)], 'archive', { undoable: true })
  // No sync runs between the move and this look, so the archive has to follow from the cached rows
  // alone, even while the move can still be undone.
  expect(await archive()).toEqual([INBOX, 'STARRED'])
  useUi.getState().toasts[0]?.action?.run()
  // The action of the toast is not awaited, so the result is polled.
  await expect.poll(archive).toEqual(['STARRED'])
})

test('labels are read again only where a change was passed over, and of a few once an hour', async () => {
  const account = await connectGmail()
  const mailbox = gmailMailbox(account)
  const id = await mailbox.add({ subject: 'Lunch' })
  const other = await mailbox.add({ subject: 'Other' })
  await syncAll()
  const sync = vi.spyOn(bridge.mail, 'sync')
  // Syncs once and answers which messages that sync asked to have read again, undefined if it
  // named none.
  const askedAtNextSync = async () => {
    await syncAll()
    return sync.mock.lastCall?.[0].reconcileGmailMessageIds
  }
  // The first listing has just read all labels, so no sample is due yet.
  expect(await askedAtNextSync()).toBeUndefined()

  // The phone stars it while its move waits for an undo.
  await moveMessages([await inFolder(INBOX)], 'archive', { undoable: true })
  // The next sync passes this change over, because the message is being moved here. Its id has to
  // be kept for later.
  await mailbox.changeLabels(id, { addLabelIds: ['STARRED'] })
  await syncAll()
  useUi.getState().toasts[0]?.action?.run()
  // While the move is unsettled the id is held back from the rechecks, so the undo has to be
  // finished before the next sync.
  await expect.poll(() => useUi.getState().toasts.at(-1)?.message).toBe('Action undone')
  // Asked for once and then dropped: a recheck that has been answered must not be repeated with
  // every sync.
  expect([await askedAtNextSync(), await askedAtNextSync()]).toEqual([[id], undefined])
  expect((await inFolder(INBOX)).flags.flagged).toBe(true)

  // Gmail has moved it, but its answer was lost.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The sync inside the move sees the label change while the move still runs, and passes it over.
  // Then the move fails here although Gmail has done it, so only a recheck can show where the
  // message is.
  vi.spyOn(bridge.mail, 'move').mockImplementationOnce(async () => {
    await mailbox.changeLabels(id, { removeLabelIds: [INBOX] })
    await syncAll()
    throw new Error('Google did not respond in time.')
  })
  await moveMessages([await inFolder(INBOX)], 'archive')
  expect(await askedAtNextSync()).toEqual([id])
  expect(await places()).toEqual(['ALL_MAIL: Lunch', 'INBOX: Other'])

  // Exactly the hour after which a sample is due. The sample holds "Other" alone, as "Lunch" has
  // left the inbox. The clock then stands still, so the second sync finds no time passed and asks
  // for nothing.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000)
  expect([await askedAtNextSync(), await askedAtNextSync()]).toEqual([[other], undefined])
})

test('after a lost history the whole folder is compared at once', async () => {
  const account = await connectGmail()
  const mailbox = gmailMailbox(account)
  // More than the 20 messages that an ordinary sync rechecks, so rechecks alone could not put all
  // 30 right in one go.
  const ids = await Promise.all(Array.from({ length: 30 }, () => mailbox.add({})))
  await syncAll()
  const [kept = '', ...archived] = ids
  await mailbox.changeLabels(kept, { addLabelIds: ['STARRED'], removeLabelIds: ['UNREAD'] })
  await Promise.all(archived.map((id) => mailbox.changeLabels(id, { removeLabelIds: [INBOX] })))
  // So many that the new listing doesn't reach down to the others.
  await Promise.all(Array.from({ length: 50 }, () => mailbox.add({ subject: 'Newer' })))
  await mailbox.forgetHistory()
  await syncAll()
  // Of the 30 old messages the 29 archived ones have to go, and the one that stays needs its new
  // flags, although the new listing names none of them.
  const old = await db.messages.filter(({ subject }) => subject !== 'Newer').toArray()
  expect(old).toMatchObject([{ gmailMessageId: kept, flags: { seen: true, flagged: true } }])
})

// The mailbox is still empty when the listing is asked for. One sync has to notice what came
// since, or the first mail would wait for the next.
test('mail that comes during the first listing shows with it', async () => {
  const account = await connectGmail()
  const { arrived, letGo } = holdAnswer('mail:sync')
  const syncing = syncAll()
  await arrived
  await gmailMailbox(account).add({ subject: 'Late' })
  letGo()
  await syncing
  expect(await places()).toEqual(['INBOX: Late'])
})
