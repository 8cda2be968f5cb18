/*
 * Runs the renderer's sync against mailboxes of its own and checks what ends up in the database,
 * the stores, the toasts and the notices. Each test begins with an empty database and one new
 * account, changes the mailbox through the helpers or the bridge, runs a sync and then reads the
 * cached rows. Failures and odd answers come from spies on single bridge methods. The order of
 * deliveries and syncs matters throughout, since what the first sync finds counts as old mail.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  addMailbox,
  connectRealMail,
  deliverManyTo,
  deliverTo,
  renumber,
  setReadable
} from '../../../e2e/page/real-mail.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { loadFolders, useFolders } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import { removeAccountData } from '../store/account-data.ts'
import { db } from '../store/database.ts'
import { INBOX } from '../store/mail-identity.ts'
import { patchMessage } from '../store/patch-messages.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { hasOlderMailIn, loadOlderMailIn, loadOlderPage, olderMailLoads } from './older-mail.ts'
import { onInboxSynced, syncAll } from './sync-all.ts'
import { refreshMail, syncFolder } from './sync-folders.ts'

/**
 * All tests share this one bridge, so a spy on its methods outlasts a test unless it is restored.
 */
const bridge = connectRealMail()
let account: MailAccount

beforeEach(async () => {
  await clearDatabase()
  account = await addMailbox(bridge)
})
// A stubbed `sync` left on the shared bridge would answer the next test too. Toasts live in a
// store, which clearing the database doesn't touch.
afterEach(() => {
  vi.restoreAllMocks()
  useUi.setState({ toasts: [] })
})

/**
 * Picks by folder alone, so it mixes the accounts where several have mail in the same folder.
 * Sorting by UID gives the order of delivery, on which the expected lists rely.
 */
const rows = (folder = INBOX) => db.messages.where('folder').equals(folder).sortBy('uid')
const subjects = async (folder?: string) => (await rows(folder)).map(({ subject }) => subject)
/**
 * Searches all folders and takes the first match, so a subject must be unique within a test. It
 * throws when there is none, which lets callers use the row's fields without a check.
 */
const row = async (subject: string) => {
  const found = (await db.messages.toArray()).find((each) => each.subject === subject)
  if (!found) throw new Error(`There is no "${subject}".`)
  return found
}
const deliverMany = (count: number) => deliverManyTo(account, count)
const toasts = () => useUi.getState().toasts.map(({ message }) => message)

test('mail arrives once, and only what comes after the first sync is news', async () => {
  const notify = vi.spyOn(bridge.system, 'notify')
  vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  const fresh: number[] = []
  const stop = onInboxSynced((ids) => fresh.push(ids.length))
  await deliverTo(account, { subject: 'From before' })
  await syncAll()
  await deliverTo(account, { subject: 'Lunch', text: 'At one?' })
  await syncAll()
  await syncAll()
  stop()

  expect(await subjects()).toEqual(['From before', 'Lunch'])
  // The listener hears of each run, also of one that brings nothing: 1 for the first sync, 1 for
  // Lunch, 0 for the last. The notice is stricter and leaves out the mail of the first sync.
  expect(fresh).toEqual([1, 1, 0])
  expect(notify.mock.calls).toEqual([[{ title: 'Ann Lee', body: 'Lunch\nAt one?', mailId: (await row('Lunch')).id }]])
  expect(useApp.getState().syncing).toBe(false)
})

test('what came before the line broke is news all the same', async () => {
  await syncAll()
  await deliverTo(account, { subject: 'Lunch' })
  const fresh: number[] = []
  const stop = onInboxSynced((ids) => fresh.push(ids.length))
  const { sync } = bridge.mail
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // The first call reaches the server, the second fails, and later ones reach it again, because a
  // spy falls back to the method that it wraps. Lunch must be counted in the run that broke and
  // not a second time in the next, hence [1, 0].
  vi.spyOn(bridge.mail, 'sync').mockImplementationOnce(sync).mockRejectedValueOnce(new Error('The line broke.'))
  await syncAll()
  await syncAll()
  stop()
  expect([await subjects(), fresh]).toEqual([['Lunch'], [1, 0]])
})

test('mail that the server can’t read for a while comes late, and is told of only when it is new', async () => {
  const notify = vi.spyOn(bridge.system, 'notify')
  vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  for (const subject of ['One', 'Two', 'Three']) await deliverTo(account, { subject })
  // UIDs count up from 1 in the order of delivery, so 2 is Two, and 4 further down is Four.
  await setReadable(account, 2, false)
  await syncAll()
  for (const subject of ['Four', 'Five']) await deliverTo(account, { subject })
  await setReadable(account, 4, false)
  await syncAll()
  expect(await subjects()).toEqual(['One', 'Three', 'Five'])

  for (const uid of [2, 4]) await setReadable(account, uid, true)
  // Moves only the date, by one hour; timers run on as before. It has to be put back by
  // `useRealTimers`, since restoring the mocks doesn't do that.
  vi.setSystemTime(Date.now() + 3_600_000)
  await syncAll()
  vi.useRealTimers()
  expect(await subjects()).toEqual(['One', 'Two', 'Three', 'Four', 'Five'])
  // The first line of a notice is the subject. Five is told of by the second sync and Four by the
  // third, when it can be read at last. Two also comes late, but it was in the mailbox before the
  // first sync and so stays without a notice.
  expect(notify.mock.calls.map(([{ body }]) => body.split('\n')[0])).toEqual(['Five', 'Four'])
  // Once both messages are there, the checkpoint drops the property altogether instead of keeping
  // an empty one.
  expect(await db.syncStates.get([account.id, INBOX])).not.toHaveProperty('missing')
})

test('mail on whose flags the server is silent stays', async () => {
  for (const subject of ['One', 'Two']) await deliverTo(account, { subject })
  await syncAll()
  // Taken before the spy is in place. Inside the stub, `bridge.mail.sync` is the stub itself, and
  // calling it would never end.
  const { sync } = bridge.mail
  vi.spyOn(bridge.mail, 'sync').mockImplementation(async (request) => {
    const { reconciledFlags = { requestedUids: [], updates: [] }, ...result } = await sync(request)
    // Each update keeps its UID and loses everything else, and the same bare list stands in for
    // the reconciled updates. A message that is named without flags must not be taken for one that
    // has gone.
    const silent = result.flagUpdates.map(({ uid }) => ({ uid }))
    return { ...result, flagUpdates: silent, reconciledFlags: { ...reconciledFlags, updates: silent } }
  })
  await syncAll()
  expect(await subjects()).toEqual(['One', 'Two'])
})

test('what another client does shows', async () => {
  await syncAll()
  for (const subject of ['Read', 'Moved', 'Kept']) await deliverTo(account, { subject })
  await syncAll()
  const { uid, uidValidity } = await row('Read')
  await bridge.mail.setFlags(account.id, INBOX, [uid], { seen: true, flagged: true }, uidValidity)
  // Moved was delivered right after Read, so its UID is the next one.
  const moved = { accountId: account.id, folder: INBOX, uids: [uid + 1], uidValidity }
  await bridge.mail.move({ ...moved, target: 'archive' })
  await syncAll()
  await syncFolder({ accountId: account.id, folder: 'Archive' })

  expect((await rows()).map(({ subject, flags }) => [subject, flags.seen, flags.flagged])).toEqual([
    ['Read', true, true],
    ['Kept', false, false]
  ])
  expect(await subjects('Archive')).toEqual(['Moved'])
})

test('a mailbox that is numbered anew is copied anew', async () => {
  for (const subject of ['One', 'Two', 'Three']) await deliverTo(account, { subject })
  await syncAll()
  await patchMessage(db, (await row('One')).id, { pinnedAt: 5 })
  const before = await db.syncStates.get([account.id, INBOX])
  await renumber(account)
  await deliverTo(account, { subject: 'Four' })
  await syncAll()
  const after = await db.syncStates.get([account.id, INBOX])
  expect(after?.uidValidity).not.toBe(before?.uidValidity)
  // Sorted by subject, so that the order of the new UIDs doesn't count.
  expect((await subjects()).sort()).toEqual(['Four', 'One', 'Three', 'Two'])
  // `every` also holds for an empty list; the line before has made sure that there are four rows.
  expect((await rows()).every(({ uidValidity }) => uidValidity === after?.uidValidity)).toBe(true)
})

test('a quiet sync writes nothing but its checkpoint', async () => {
  for (const subject of ['One', 'Two']) await deliverTo(account, { subject })
  await syncAll()
  const changes = vi.fn()
  // Listens only after the first sync, whose new rows would count as changes.
  const stop = db.onRowsChanged(changes)
  await syncAll()
  stop()
  expect(changes).not.toHaveBeenCalled()
})

test('older mail comes page by page, each asked for once', async () => {
  await deliverMany(120)
  await syncAll()
  const inbox = { accountId: account.id, folder: INBOX }
  // The first sync takes 50 of the 120 messages, which leaves one full page of 50 and a last one
  // of 20.
  expect(await db.messages.count()).toBe(50)
  expect(await hasOlderMailIn([inbox])).toBe(true)

  const fetchOlder = vi.spyOn(bridge.mail, 'fetchOlder')
  // Both ask for the same folder at the same time and share one load: each is told of 50 messages,
  // yet the server is asked once.
  const both = Promise.all([loadOlderPage(inbox), loadOlderMailIn([inbox])])
  // Checked before `both` is awaited, because the entry is gone once the load has ended.
  await expect.poll(() => olderMailLoads().size).toBe(1)
  expect(await both).toEqual([50, { added: 50 }])
  expect(olderMailLoads().size).toBe(0)
  expect(fetchOlder).toHaveBeenCalledTimes(1)

  expect(await loadOlderPage(inbox)).toBe(20)
  expect(await hasOlderMailIn([inbox])).toBe(false)
  // With nothing older left, this answers without asking the server, so the count of requests
  // stays at 2.
  expect(await loadOlderMailIn([inbox])).toEqual({ added: 0 })
  expect(fetchOlder).toHaveBeenCalledTimes(2)
  expect(await db.messages.count()).toBe(120)
})

test('a folder that was empty at first has older mail once much has come', async () => {
  const inbox = { accountId: account.id, folder: INBOX }
  await syncAll()
  // Finding nothing older in an empty folder must not be remembered for good: of the 60 messages
  // that come later, the sync takes 50 and the older page the other 10.
  expect(await loadOlderPage(inbox)).toBe(0)
  expect(await hasOlderMailIn([inbox])).toBe(false)
  await syncAll()
  expect(await hasOlderMailIn([inbox])).toBe(false)

  await deliverMany(60)
  await syncAll()
  expect(await loadOlderPage(inbox)).toBe(10)
  expect(await db.messages.count()).toBe(60)
})

test('an older page of a mailbox that was numbered anew starts a sync instead', async () => {
  await deliverMany(60)
  await syncAll()
  await renumber(account)
  const uidValidity = (await rows())[0]?.uidValidity
  expect(await loadOlderPage({ accountId: account.id, folder: INBOX })).toBe(0)
  // The 0 doesn't tell when the sync is done, so the rows are watched until they carry another
  // validity.
  await expect.poll(async () => (await rows())[0]?.uidValidity).not.toBe(uidValidity)
})

test('one failing account is told of and stops no other', async () => {
  const broken = { ...account, id: 'broken', email: 'broken@mail.test' }
  // The broken account stands first, so its failure comes before the account that works.
  useApp.getState().setAccounts([broken, account])
  await deliverTo(account, { subject: 'Lunch' })
  const sync = bridge.mail.sync
  vi.spyOn(bridge.mail, 'sync').mockImplementation(async (request) => {
    if (request.accountId === 'broken') throw new Error('The server is away.')
    return sync(request)
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await syncAll()
  expect(await subjects()).toEqual(['Lunch'])
  expect(toasts()).toEqual(['broken@mail.test: The server is away.'])
})

test('an account that is removed during its sync leaves nothing and says nothing', async () => {
  await deliverTo(account, { subject: 'Lunch' })
  const sync = bridge.mail.sync
  vi.spyOn(bridge.mail, 'sync').mockImplementation(async (request) => {
    const result = await sync(request)
    // The account goes after the server has answered but before the sync gets the answer, so there
    // is mail at hand that must not be stored.
    useApp.getState().setAccounts([])
    return result
  })
  await syncAll()
  expect(await db.messages.count()).toBe(0)
  expect(toasts()).toEqual([])
})

test('a refresh also brings what was sent, and the folder in sight', async () => {
  await deliverTo(account, { subject: 'Sent' }, { mailbox: 'Sent' })
  await deliverTo(account, { subject: 'Junk' }, { mailbox: 'Junk' })
  useUi.getState().setView({ kind: 'folder', accountId: account.id, folder: 'Junk' })
  await refreshMail()
  // The view is part of a store that `afterEach` leaves as it is.
  useUi.getState().setView({ kind: 'inbox' })
  expect(await subjects('Sent')).toEqual(['Sent'])
  expect(await subjects('Junk')).toEqual(['Junk'])
})

test('what another client archives by the hundred is gone after one sync', async () => {
  await syncAll()
  // One message has to be cached before the many arrive. A folder without any takes only 50 of
  // them at first, as the test with 60 messages shows.
  await deliverTo(account, {})
  await syncAll()
  await deliverMany(620)
  await syncAll()
  const cached = await rows()
  // Archives all cached mail but the newest 201 and UID 300, which lies among the older ones. That
  // leaves 1 + 201 = 202 messages, with 300 as the lowest UID.
  const uids = cached.slice(0, -201).flatMap(({ uid }) => (uid === 300 ? [] : [uid]))
  await bridge.mail.move({ accountId: account.id, folder: INBOX, uids, target: 'archive' })
  await syncAll()
  expect([(await rows())[0]?.uid, await db.messages.count(), await db.bodies.count()]).toEqual([300, 202, 202])
}, 60_000)

test('a folder that its server no longer lists goes with its mail, and its view with it', async () => {
  const work = { accountId: account.id, folder: 'Work' }
  await deliverTo(account, { subject: 'Plan' }, { mailbox: 'Work' })
  await syncFolder(work)
  useUi.getState().setView({ kind: 'folder', ...work })
  const listed = await bridge.mail.listFolders(account.id)
  // An empty list isn't taken as news that all folders are gone, so the mail of Work stays. Only a
  // list that names other folders and lacks Work removes it.
  const listFolders = vi.spyOn(bridge.mail, 'listFolders').mockResolvedValue([])
  await loadFolders(account.id)
  expect(await subjects('Work')).toEqual(['Plan'])

  listFolders.mockResolvedValue(listed.filter(({ path }) => path !== 'Work'))
  await refreshMail()
  expect([await db.bodies.count(), await db.syncStates.get([account.id, 'Work'])]).toEqual([0, undefined])
  expect(useUi.getState().view).toEqual({ kind: 'inbox' })
})

test('after a start without a network the folders are those of the last time, until the server can be asked', async () => {
  await loadFolders(account.id)
  const listed = useFolders.getState().lists[account.id]
  // Emptying the store stands for a new start. The database keeps its copy of the list, which then
  // comes back marked as old.
  useFolders.setState({ lists: {} })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const listFolders = vi.spyOn(bridge.mail, 'listFolders').mockRejectedValue(new Error('There is no network.'))
  await loadFolders(account.id)
  await expect.poll(() => useFolders.getState().lists[account.id]).toEqual({ ...listed, isOld: true })

  listFolders.mockRestore()
  await refreshMail()
  expect(useFolders.getState().lists[account.id]).toEqual(listed)
  await removeAccountData(db, account.id)
  expect(await db.prefs.where('key').startsWith('folders:').count()).toBe(0)
})

test('an account that hangs holds up neither the mail of the others nor, for long, their notices', async () => {
  const stuck = await addMailbox(bridge)
  useApp.getState().setAccounts([stuck, account])
  await syncAll()
  const notify = vi.spyOn(bridge.system, 'notify')
  vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  const { sync } = bridge.mail
  // Keeps each sync of the stuck account open until the test resolves it.
  const end = Promise.withResolvers<void>()
  vi.spyOn(bridge.mail, 'sync').mockImplementation(async (request) => {
    if (request.accountId === stuck.id) await end.promise
    return sync(request)
  })
  for (const subject of ['One', 'Two']) {
    await deliverTo(account, { subject })
    await vi.waitFor(async () => {
      // Not awaited, since the stuck account is still hanging. `waitFor` runs this again until the
      // subject is there, so several runs may be started.
      void syncAll()
      expect(await subjects()).toContain(subject)
    }, 8000)
  }
  await expect.poll(() => notify.mock.calls.length, { timeout: 20_000 }).toBe(2)
  // Lets the held calls finish, so that the last run can end and `syncing` can turn false.
  end.resolve()
  await syncAll()
  expect(useApp.getState().syncing).toBe(false)
}, 40_000)
