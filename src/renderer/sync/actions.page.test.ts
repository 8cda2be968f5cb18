/*
 * Runs the mail actions against a connected mailbox and compares the rows stored here with what
 * the server answers. Most tests deliver mail, sync it into the database, act on it and then look
 * at both sides. Answers that are held back, and calls that never settle, open the moments between
 * a local change and the server's word. Database, toasts and selection are shared by the tests and
 * are reset around each.
 */
import { Dexie } from 'dexie'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { addMailbox, connectRealMail, deliverTo, holdAnswer, renumber } from '../../../e2e/page/real-mail.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { loadFolders, useFolders } from '../mailbox/folders.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { LiveRows } from '../store/live-rows.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { markAnswered } from './answered-marks.ts'
import {
  conversationMembers,
  moveManyOutOfList,
  moveOutOfList,
  newestInConversation,
  setConversationsSeen,
  setConversationsStarred,
  toggleConversationStar
} from './conversation-actions.ts'
import { endFlagWrite } from './flag-revisions.ts'
import { finishHeldMoves, moveMessages } from './move-messages.ts'
import { snooze } from './pin-and-snooze.ts'
import { markOpenedRead, setSeen, setStarred } from './set-flags.ts'
import { syncAll } from './sync-all.ts'
import { syncFolder } from './sync-folders.ts'
import { flushPendingMoves } from './undo-window.ts'

const bridge = connectRealMail()
let account: MailAccount

beforeEach(async () => {
  // The old rows go before the account is added and synced, or they would mix with those of this
  // test.
  await clearDatabase()
  useFolders.setState({ lists: {} })
  account = await addMailbox(bridge)
  await syncAll()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  // The spies go first, so that the moves flushed next reach the bridge itself and not a mock that
  // a test left behind.
  vi.restoreAllMocks()
  await flushPendingMoves()
  // This store outlives a test; its toasts and selection would show up in the next one.
  useUi.setState({ toasts: [], selectedMailId: null, visibleIds: [] })
})

/**
 * In order of UID, which for new mail is the order of delivery. The tests rely on it when they
 * take rows apart by position.
 */
const rows = (folder = INBOX) => db.messages.where('folder').equals(folder).sortBy('uid')
const subjects = async (folder?: string) => (await rows(folder)).map(({ subject }) => subject)
const toasts = () => useUi.getState().toasts.map(({ message }) => message)
/**
 * Runs the action of the latest toast, and does nothing if there is no toast or it has no action.
 */
const undo = () => useUi.getState().toasts.at(-1)?.action?.run()

async function receive(...subjects: readonly string[]): Promise<[MessageRow, ...MessageRow[]]> {
  // One after another, so that the UIDs follow the order of the arguments.
  for (const subject of subjects) await deliverTo(account, { subject })
  await syncAll()
  // The cast promises a first row, so at least one subject has to be given.
  return (await rows()) as [MessageRow, ...MessageRow[]]
}

/** What another client sees. */
async function onServer(folder = INBOX): Promise<readonly string[]> {
  // Goes to the bridge past the local database, so a change that was only made here doesn't
  // appear.
  const { messages } = await bridge.mail.sync({ accountId: account.id, folder })
  return messages.map(({ subject, flags }) =>
    [subject, flags.seen && 'seen', flags.flagged && 'starred', flags.answered && 'answered'].filter(Boolean).join(' ')
  )
}

test('flags change here at once, then on the server', async () => {
  const [one, two] = await receive('One', 'Two')
  const { arrived, letGo } = holdAnswer('mail:set-flags')
  // Not awaited yet: it can't finish before the answer is let go below.
  const starring = setStarred([one], true)
  await arrived
  expect((await rows())[0]?.flags.flagged).toBe(true)
  letGo()
  await starring
  await setSeen([one, two as MessageRow], true)
  await markAnswered(one)
  expect(await onServer()).toEqual(['One seen starred answered', 'Two seen'])

  const setFlags = vi.spyOn(bridge.mail, 'setFlags')
  // Both rows are seen already, so no request may go out.
  await setSeen(await rows(), true)
  expect(setFlags).not.toHaveBeenCalled()
})

test('an answer from before a change does not undo it', async () => {
  const [one] = await receive('One')
  const { arrived, letGo } = holdAnswer('mail:sync')
  const syncing = syncAll()
  await arrived
  // The answer that is being held was asked for before this star. Taken at its word, it would
  // remove it.
  await setStarred([one], true)
  letGo()
  await syncing
  expect((await rows())[0]?.flags.flagged).toBe(true)
})

test('what a server refuses is taken back, unless the user has changed it again', async () => {
  const [one] = await receive('One')
  const refuse = Promise.withResolvers<never>()
  vi.spyOn(bridge.mail, 'setFlags').mockReturnValueOnce(refuse.promise)
  const first = setStarred([one], true)
  // The mock refuses one call only. Without this wait a later change could be the one that meets
  // it.
  await expect.poll(() => bridge.mail.setFlags).toHaveBeenCalled()
  await setStarred([one], false)
  // The flag is back at the value of the first write. A rollback that merely compared values would
  // mistake this star for the refused one.
  await setStarred([one], true)
  refuse.reject(new Error('The mailbox is read-only.'))
  await first
  expect((await rows())[0]?.flags.flagged).toBe(true)
  expect(toasts()).toEqual(['The mailbox is read-only.'])

  vi.spyOn(bridge.mail, 'setFlags').mockRejectedValueOnce(new Error('No.'))
  // Nobody changes the flag after this, so the refusal puts it back to true.
  await setStarred([one], false)
  expect((await rows())[0]?.flags).toEqual({ seen: false, flagged: true, answered: false })
})

test('an archived conversation can be brought back, and goes once nobody does', async () => {
  const [one] = await receive('One', 'Two')
  await loadFolders(account.id)
  // With both rows visible and One selected, archiving One has to pass the selection on to Two.
  useUi.setState({ visibleIds: (await rows()).map(({ id }) => id), selectedMailId: one.id })

  expect(await moveOutOfList(one, 'archive')).toBe(true)
  expect(await subjects()).toEqual(['Two'])
  expect(useUi.getState().selectedMailId).toBe((await rows())[0]?.id)
  // The server still has One in its inbox while an undo is possible, and a sync in that time must
  // not bring it back.
  await syncAll()
  expect(await subjects()).toEqual(['Two'])
  undo()
  await expect.poll(() => toasts()).toEqual(['Archived', 'Action undone'])
  expect(await subjects()).toEqual(['One', 'Two'])
  // The undo came before anything was sent, so there was nothing to reverse on the server.
  expect(await onServer('Archive')).toEqual([])

  expect(await moveManyOutOfList(await rows(), 'archive')).toBe(2)
  expect(toasts().at(-1)).toBe('Archived 2 conversations')
  window.dispatchEvent(new Event('pagehide'))
  await flushPendingMoves()
  await expect.poll(() => onServer('Archive')).toEqual(['One', 'Two'])
  await expect.poll(() => db.heldMoves.count()).toBe(0)

  await syncFolder({ accountId: account.id, folder: 'Archive' })
  // These rows lie in the target already: none is moved, and the user is told so.
  expect(await moveMessages(await rows('Archive'), 'archive')).toBe(0)
  expect(toasts().at(-1)).toBe('Already archived')
})

test('of thousands that are moved the newest arrive last, so that their new folder shows them first', async () => {
  const [one] = await receive('One')
  // The UIDs fall from 600 to 1, so the newest mail comes first, the opposite of the order in
  // which it should be sent.
  const many = Array.from({ length: 600 }, (_, place) => ({ ...one, id: `${one.id}${place}`, uid: 600 - place }))
  await db.messages.bulkPut(many)
  const move = vi.spyOn(bridge.mail, 'move').mockResolvedValue(undefined)
  await moveMessages(many, 'archive')
  // Two calls: the first reaches up to UID 500, the second holds the newest, up to 600.
  expect(move.mock.calls.map(([{ uids }]) => Math.max(...uids))).toEqual([500, 600])
})

test('a page that ends during a move leaves it to the next, which repeats nothing', async () => {
  const [held, sent] = await receive('Held', 'Sent', 'Other')
  // On a busy machine a notice has gone again before the end.
  const told = new Set<unknown>()
  // `subscribe` returns the function that ends it, which is run when the test is over.
  onTestFinished(
    useUi.subscribe(({ toasts }) => {
      // A toast appears in many successive states; its id in a set counts it once.
      for (const { id } of toasts) told.add(id)
    })
  )
  // The first page ends while one move waits for an undo and the other has just reached the server.
  vi.spyOn(bridge.mail, 'move').mockReturnValue(new Promise(() => {}))
  await moveMessages([held], 'trash', { undoable: true })
  // Not awaited, since the mocked move never settles.
  void moveMessages([sent as MessageRow], 'trash')
  await expect.poll(() => subjects()).toEqual(['Other'])
  vi.mocked(bridge.mail.move).mockRestore()
  const { folder, uid, uidValidity } = sent as MessageRow
  // Does on the server what the page that ended had asked for, while the record of that move is
  // still kept here as unfinished.
  await bridge.mail.move({ accountId: account.id, folder, uids: [uid], uidValidity, target: 'trash' })

  // Stands for the start of the next page, which finds both moves in the database.
  await finishHeldMoves()
  await syncAll()
  await expect.poll(() => db.heldMoves.count()).toBe(0)
  expect(await subjects()).toEqual(['Other'])
  expect(await onServer()).toEqual(['Other'])
  // Sent was moved above and Held only afterwards, from its record. Each is there once, although
  // Sent had a record too.
  expect(await onServer('Trash')).toEqual(['Sent', 'Held'])
  // One notice for everything, so finishing the leftover moves adds no second.
  expect(told.size).toBe(1)
})

test('mail that is read offline stays read without a word, and its server hears of it after the next sync', async () => {
  const [one, two] = (await receive('One', 'Two')) as [MessageRow, MessageRow]
  vi.spyOn(bridge.mail, 'setFlags').mockRejectedValueOnce(new Error('Offline.'))
  await markOpenedRead([one, two])
  // The refusal above left both mails with a mark that is still to be sent. This later wish for
  // Two has to win over its mark at the next sync.
  await setSeen([two], false)
  await syncAll()
  expect((await rows()).map(({ flags }) => flags.seen)).toEqual([true, false])
  expect(await onServer()).toEqual(['One seen', 'Two'])
  expect(toasts()).toEqual([])

  // From here on the server's word counts again.
  await bridge.mail.setFlags(account.id, INBOX, [one.uid], { seen: false })
  await syncAll()
  expect((await rows()).map(({ flags }) => flags.seen)).toEqual([false, false])
})

test('what was starred, read or filed away when the program ended is done after the next start', async () => {
  const [one, two, three] = (await receive('One', 'Two', 'Three')) as [MessageRow, MessageRow, MessageRow]
  // Promises that never settle stand for a program that ended before the server answered.
  vi.spyOn(bridge.mail, 'setFlags').mockReturnValue(new Promise(() => {}))
  vi.spyOn(bridge.mail, 'move').mockReturnValue(new Promise(() => {}))
  void setStarred([one, three], true)
  void markOpenedRead([two])
  // Both writes must have reached the mock before it is removed, or they would go to the server
  // after all.
  await expect.poll(() => vi.mocked(bridge.mail.setFlags).mock.calls.length).toBe(2)
  void moveMessages([three], 'trash')
  await expect.poll(() => vi.mocked(bridge.mail.move).mock.calls.length).toBe(1)
  vi.mocked(bridge.mail.setFlags).mockRestore()
  vi.mocked(bridge.mail.move).mockRestore()
  // The next page knows nothing of these writes.
  endFlagWrite([one.id, two.id, three.id])

  await finishHeldMoves()
  await syncAll()
  // Three had a star and a move outstanding. The star has to arrive as well, and not be lost with
  // the old place of the mail.
  await expect.poll(() => onServer('Trash')).toEqual(['Three starred'])
  expect(await onServer()).toEqual(['One starred', 'Two seen'])
  expect((await rows()).map(({ flags }) => [flags.flagged, flags.seen])).toEqual([
    [true, false],
    [false, true]
  ])
})

test('an answered mark that could not be sent follows its mail, and stays here', async () => {
  const [one] = await receive('One')
  vi.spyOn(bridge.mail, 'setFlags').mockRejectedValueOnce(new Error('Offline.'))
  await markAnswered(one)
  // Moves the mail past the program's own actions, so the local row still has the old folder and
  // UID when the mark is sent again.
  await bridge.mail.move({
    accountId: account.id,
    folder: INBOX,
    uids: [one.uid],
    uidValidity: one.uidValidity,
    target: { path: 'Archive' }
  })
  // Only the new folder is synced. The mark is found there because it is kept by account and
  // Message-ID, not by row.
  await syncFolder({ accountId: account.id, folder: 'Archive' })
  expect(await onServer('Archive')).toEqual(['One answered'])
  expect([(await rows('Archive'))[0]?.flags.answered, toasts()]).toEqual([true, []])
})

test('a refused move brings the mail back, but never into a folder that was numbered anew', async () => {
  const [one, two] = await receive('One', 'Two')
  vi.spyOn(bridge.mail, 'move').mockRejectedValueOnce(new Error('The folder is full.'))
  expect(await moveMessages([one], { path: 'Archive' })).toBe(0)
  expect(toasts()).toEqual(['The folder is full.'])
  expect(await subjects()).toEqual(['One', 'Two'])
  // Some of them may have been moved all the same: the next sync looks at them first.
  expect(await db.syncStates.get([account.id, INBOX])).toMatchObject({ flagScanUid: one.uid - 1 })

  await renumber(account)
  // The move is held with the old uidValidity, and the sync that follows already meets the new
  // numbering. Flushing then sends the outdated pair.
  await moveMessages([two as MessageRow], 'trash', { undoable: true })
  await syncAll()
  await flushPendingMoves()
  // The server refused: that number now stands for another message.
  expect(toasts().at(-1)).toBe('This message is no longer on the server. Refresh and try again.')
  expect(await onServer('Trash')).toEqual([])
  expect(await onServer()).toEqual(['One', 'Two'])
  // Sorted, as only the presence of both counts here.
  expect((await subjects()).sort()).toEqual(['One', 'Two'])
})

test('conversations: reading takes all, unread and stars take one', async () => {
  const messageId = '<first@example.org>'
  await deliverTo(account, { subject: 'Lunch', messageId })
  await deliverTo(account, { subject: 'Re: Lunch', inReplyTo: messageId })
  await deliverTo(account, { subject: 'Re: Lunch', inReplyTo: messageId }, { mailbox: 'Sent', flags: 'S' })
  await syncAll()
  await syncFolder({ accountId: account.id, folder: 'Sent' })
  const newest = (await rows()).at(-1) as MessageRow

  // The conversation has three mails, but the one in Sent is not among the members for an inbox
  // row.
  expect(await conversationMembers([newest])).toHaveLength(2)
  await setConversationsSeen([newest], true)
  await setConversationsStarred([newest], true)
  await setConversationsSeen([newest], false)
  // Reading took both mails; the star and the return to unread took only the newest one in the
  // inbox.
  expect(await onServer()).toEqual(['Lunch seen', 'Re: Lunch starred'])
  await setConversationsStarred(await rows(), false)
  expect(await onServer()).toEqual(['Lunch seen', 'Re: Lunch'])
  // This looks beyond the inbox, so the reply in Sent, which was delivered last, is found.
  expect((await newestInConversation(newest.id))?.folder).toBe('Sent')
})

test('a star shows while a long transaction holds the mail, and goes again if it can’t be stored', async () => {
  const [one] = await receive('One')
  const list = new LiveRows(db, [{ folder: INBOX }])
  // The list is only followed while somebody subscribes, so an empty listener keeps it going.
  onTestFinished(list.subscribe(() => {}))
  await expect.poll(() => list.getSnapshot()?.complete).toBe(true)
  const shown = () => list.getSnapshot()?.conversations[0]?.[0]

  const long = Promise.withResolvers<void>()
  const clicks: Promise<unknown>[] = [
    db.transaction('rw', db.messages, async () => {
      // IndexedDB commits a transaction that has no request pending. `waitFor` keeps it open, and
      // the messages locked, until the promise resolves.
      await Dexie.waitFor(long.promise)
      // Changes another field of the same row, so that the end shows whether the star and the
      // label both survive.
      await db.messages.update(one.id, { labels: ['new'] })
    })
  ]
  // The same stale row is passed each time, so each click has to turn round what is shown and not
  // what the row says.
  for (const flagged of [true, false, true]) {
    clicks.push(toggleConversationStar(one))
    await expect.poll(() => shown()?.flags.flagged).toBe(flagged)
  }
  // Only now can the three clicks be stored; awaiting them any earlier would block the test.
  long.resolve()
  await Promise.all(clicks)
  await expect.poll(shown).toMatchObject({ labels: ['new'], flags: { flagged: true } })
  expect(await onServer()).toEqual(['One starred'])

  // Starred is the stored state, so this click shows the mail without its star until the write
  // fails and the star returns.
  vi.spyOn(db, 'transaction').mockRejectedValueOnce(new Error('The disk is full.'))
  await expect(toggleConversationStar(one)).rejects.toThrow('The disk is full.')
  await expect.poll(() => list.allMembersOf(one.id)?.[0]?.flags.flagged).toBe(true)
})

test('a snooze can be taken back', async () => {
  const [one] = await receive('One')
  // Months count from 0, so this is a morning in January, in local time.
  await snooze([one], new Date(2030, 0, 4, 9).getTime())
  // The dot leaves open which sign stands between hours and minutes.
  expect(toasts()[0]).toMatch(/^Snoozed until Fri.*9.00/)
  undo()
  // The field itself has to go, so the row is again as it was before the snooze.
  await expect.poll(async () => (await rows())[0]).not.toHaveProperty('snoozeUntil')
})
