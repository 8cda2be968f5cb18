import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import type { MailAccount } from '../../shared/mail-account.ts'
import { useCompose } from '../composer/compose-store.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { DEMO_FOLDERS } from '../demo/people.ts'
import { markUnread } from '../mail-actions/read-mark.ts'
import { orderFolders } from '../mailbox/folder-order.ts'
import { useFolders } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { provideDemoBridge } from '../state/bridge.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { StoredMessage } from '../store/message-row.ts'
import { putMessages } from '../store/messages.ts'
import { patchMessage } from '../store/patch-messages.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { MARK_READ_DELAY_MS } from './auto-mark-read.ts'
import { ReaderPane } from './reader-pane.tsx'

provideDemoBridge(createDemoBridge)

const READ = { seen: true, flagged: false, answered: false }
const UNREAD = { ...READ, seen: false }

/** A message of the one conversation that most tests are about. */
const mail = (uid: number, fields: Partial<StoredMessage> = {}) =>
  makeMessage({ uid, threadId: 'thread', subject: 'Lunch', text: `Text ${uid}`, snippet: `Line ${uid}`, ...fields })
const idOf = (uid: number) => mail(uid).id
const focusLine = (uid: number) => page.getByText(`Line ${uid}`).element().closest('button')?.focus()
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const frames = () => Array.from(document.querySelectorAll('iframe'))
const openTexts = () => frames().map((frame) => frame.contentDocument?.body.textContent?.trim())

let root: Root
beforeEach(async () => {
  await clearDatabase()
  useApp.getState().setAccounts([{ id: 'account', email: 'me@example.org', displayName: 'Me' } as MailAccount])
  const frame = document.body.appendChild(document.createElement('div'))
  frame.className = 'flex h-[700px] w-[900px]'
  root = createRoot(frame)
  root.render(<ReaderPane />)
})
afterEach(() => {
  vi.useRealTimers()
  root.unmount()
  document.body.replaceChildren()
  useCompose.getState().close()
  useUi.setState(useUi.getInitialState())
})

const asRead = (message: StoredMessage) => ({ ...message, flags: { ...message.flags, seen: true } })

async function open(messages: readonly StoredMessage[], uid = messages.length): Promise<void> {
  await putMessages(db, messages)
  useUi.getState().setVisibleIds(messages.map(({ id }) => id))
  useUi.getState().selectMail(idOf(uid))
  await expect.element(page.getByRole('heading', { level: 1 })).toBeVisible()
}

test('a long conversation shows its ends; all of it opens and closes at once', async () => {
  await open([1, 2, 3, 4, 5, 6].map((uid) => mail(uid, { flags: READ })))
  await expect.poll(openTexts).toEqual(['Text 6'])
  await expect.element(page.getByText('Line 2')).not.toBeInTheDocument()
  await button('Show 2 older messages').click()
  await expect.element(page.getByText('Line 2')).toBeVisible()

  await button('Expand all').click()
  await expect.poll(openTexts).toEqual(['Text 1', 'Text 2', 'Text 3', 'Text 4', 'Text 5', 'Text 6'])
  await button('Collapse all').click()
  await expect.poll(openTexts).toEqual(['Text 6'])
  await expect.element(button('Show 2 older messages')).toBeVisible()
})

test('the keyboard stays on the message that it opens, though others show with it', async () => {
  await open([1, 2, 3, 4, 5, 6, 7, 8].map((uid) => mail(uid, { flags: READ })))
  focusLine(7)
  await userEvent.keyboard('{Enter}')
  await expect.poll(openTexts).toEqual(['Text 7', 'Text 8'])
  await expect.element(page.getByText('Line 5')).toBeVisible()
  expect(document.activeElement?.closest('article')).toHaveAttribute('data-mail-id', idOf(7))
})

test('whoever opens or folds a message by a click reads on with the space bar', async () => {
  await open([1, 2].map((uid) => mail(uid, { flags: READ })))
  await page.getByText('Line 1').click()
  await expect.poll(openTexts).toEqual(['Text 1', 'Text 2'])
  await userEvent.keyboard(' ')
  expect(openTexts()).toEqual(['Text 1', 'Text 2'])
  await button('Ann Lee · Example').first().click()
  await expect.poll(openTexts).toEqual(['Text 2'])
  await userEvent.keyboard(' ')
  expect(openTexts()).toEqual(['Text 2'])
})

test('a message that is chosen in the open conversation opens, too', async () => {
  await open([1, 2, 3, 4, 5, 6].map((uid) => mail(uid, { flags: READ })))
  await expect.poll(openTexts).toEqual(['Text 6'])
  useUi.getState().selectMail(idOf(2))
  await expect.poll(openTexts).toEqual(['Text 2', 'Text 6'])
})

test('the reader goes where the user does, and stays where the list alone goes on', async () => {
  await open(Array.from({ length: 12 }, (_, index) => mail(index + 1, { flags: UNREAD })))
  await expect.poll(() => openTexts()[0]).toBe('Text 1')
  const top = () => document.querySelector('[data-reader-scroll]')?.scrollTop
  const relist = (uid: number) => useUi.setState({ selectedMailId: idOf(uid), chosenMailId: null })
  relist(6)
  await new Promise((resolve) => setTimeout(resolve, 300))
  await button('Reply').last().click()
  await expect.element(page.getByRole('textbox', { name: 'Message body' })).toHaveFocus()
  expect(top()).toBe(0)
  for (const _time of ['first', 'second']) {
    useUi.getState().selectMail(idOf(6))
    await expect.poll(top).toBeGreaterThan(0)
    relist(12)
    document.querySelector('[data-reader-scroll]')?.scrollTo(0, 0)
    await expect.poll(top).toBe(0)
  }
})

test('a name that fills the line leaves in sight where the mail comes from', async () => {
  const from = { name: 'Your bank '.repeat(40), email: 'a@evil.example' }
  await open([1, 2].map((uid) => mail(uid, { from, flags: READ })))
  const origins = page.getByText('· Evil')
  await expect.poll(() => origins.elements()).toHaveLength(2)
  for (const origin of origins.elements()) {
    expect(origin.scrollWidth).toBe(origin.clientWidth)
    expect(origin.getBoundingClientRect().width).toBeGreaterThan(0)
    expect(origin.getBoundingClientRect().right).toBeLessThan(900)
  }
})

test('what arrives while one reads opens below, and nothing closes', async () => {
  await open([1, 2, 3].map((uid) => mail(uid, { flags: READ })))
  await page.getByText('Line 1').click()
  await putMessages(db, [mail(4, { flags: READ })])
  await expect.poll(openTexts).toEqual(['Text 1', 'Text 3', 'Text 4'])
})

test('a hundred unread messages load only those that come into view', async () => {
  await open(Array.from({ length: 100 }, (_, index) => mail(index + 1, { flags: UNREAD })))
  await expect.poll(() => openTexts()[0]).toBe('Text 1')
  expect(frames().length).toBeLessThan(12)
  document.querySelector('[data-mail-id]:last-child')?.scrollIntoView()
  await expect.poll(() => openTexts().at(-1)).toBe('Text 100')
  expect(frames().length).toBeLessThan(24)
})

test('the head of a message folds it, but not its controls or selecting its text', async () => {
  await open([mail(1, { flags: READ }), mail(2, { flags: READ, cc: [{ email: 'bo@example.org' }] })])
  await expect.poll(openTexts).toEqual(['Text 2'])
  const sender = button('Ann Lee · Example')
  await button('Message options').click()
  await page.getByRole('menuitem', { name: 'Mark as unread' }).click()
  await expect.poll(async () => (await db.messages.get(idOf(2)))?.flags.seen).toBe(false)

  await userEvent.dragAndDrop(sender, sender, { sourcePosition: { x: 1, y: 9 }, targetPosition: { x: 40, y: 9 } })
  expect(getSelection()?.toString()).toMatch(/^Ann/)
  expect(openTexts()).toEqual(['Text 2'])
  getSelection()?.removeAllRanges()
  await page.getByText('To: me · me@example.org').click()
  await expect.poll(frames).toEqual([])
  focusLine(2)
  await userEvent.keyboard('{Enter}')
  // The focus goes along.
  await expect.element(sender).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.poll(frames).toEqual([])
  await userEvent.keyboard('{Enter}')
  await expect.poll(openTexts).toEqual(['Text 2'])
})

test('a message answers itself, the toolbar the newest of all folders of its mailbox', async () => {
  useFolders.getState().setList('other', { status: 'ready', folders: orderFolders(DEMO_FOLDERS) })
  const answers = [mail(2, { folder: 'Sent' }), mail(3, { folder: 'Sent', accountId: 'other' })]
  await open([mail(1), ...answers].map(asRead), 1)
  await expect.element(page.getByRole('article').nth(2)).toBeVisible()
  const source = () => useCompose.getState().draft?.sourceMailId
  await page.getByRole('article').first().getByRole('button', { name: 'Reply' }).click()
  await expect.poll(source).toBe(idOf(1))
  useCompose.getState().close()
  await button('Reply (R)').click()
  await expect.poll(source).toBe(mail(2, { folder: 'Sent' }).id)
  await expect.element(button('Close (Esc)')).toBeDisabled()
})

test.each([
  ['answered', ['me', 'other'], 'account', 'other@example.org'],
  ['followed up where one answers from there', ['other'], 'other', 'Ann Lee <ann@example.org>']
])('what somebody else’s mailbox has sent is %s', async (_, names, accountId, to) => {
  const person = (name: string) => ({ email: `${name}@example.org` })
  const account = (id: string, displayName: string) =>
    ({ id, displayName, ...person(displayName), provider: 'imap' }) as MailAccount
  useApp.getState().setAccounts([account('account', 'me'), account('other', 'other')])
  useFolders.getState().setList('other', { status: 'ready', folders: orderFolders(DEMO_FOLDERS) })
  const { from: ann } = mail(1)
  const sent = mail(2, { folder: 'Sent', accountId: 'other', from: person('other'), to: [ann] })
  await open([mail(1, { to: names.map(person) }), sent].map(asRead), 1)
  await page.getByRole('article').nth(1).getByRole('button', { name: 'Reply' }).click()
  await expect.poll(() => useCompose.getState().draft).toMatchObject({ accountId, to })
})

test('each action takes its own share of the conversation', async () => {
  const starred = { ...READ, flagged: true }
  await open([mail(1), mail(2, { flags: starred }), mail(3), mail(4, { folder: 'Archive' })].map(asRead), 3)
  for (const { id } of [mail(1), mail(4, { folder: 'Archive' })]) await patchMessage(db, id, { flags: UNREAD })
  const flags = async (flag: 'seen' | 'flagged') =>
    (await db.messages.orderBy('date').toArray()).map((row) => row.flags[flag])
  await expect.element(button('Star (S)')).toHaveAttribute('aria-pressed', 'true')
  await button('Star (S)').click()
  await expect.poll(() => flags('flagged')).toEqual([false, false, false, false])
  await button('Star (S)').click()
  await expect.poll(() => flags('flagged')).toEqual([false, false, true, false])

  await button('More actions').click()
  await page.getByRole('menuitem', { name: 'Mark as read' }).click()
  await expect.poll(() => flags('seen')).toEqual([true, true, true, false])
  await button('More actions').click()
  await page.getByRole('menuitem', { name: 'Mark as unread' }).click()
  await expect.poll(() => flags('seen')).toEqual([true, true, false, false])
})

test('who archives one mail after the other by mouse deletes none', async () => {
  const other = makeMessage({ uid: 9, threadId: 'other', subject: 'Dinner' })
  await open([mail(1, { cc: [{ email: 'zoe@example.org' }] }), other], 1)
  await expect.element(button(/^Reply all \(/)).toBeEnabled()
  const { left, top } = button('Archive (E)').element().getBoundingClientRect()
  await button('Archive (E)').click()
  await expect.element(page.getByRole('heading', { level: 1 })).toHaveTextContent('Dinner')
  await expect.element(button(/^Reply all \(/)).toBeDisabled()
  expect(document.elementFromPoint(left + 5, top + 16)?.closest('button')).toBe(button('Archive (E)').element())
})

test('snoozing opens the next conversation', async () => {
  const other = makeMessage({ uid: 9, threadId: 'other', subject: 'Dinner' })
  await open([mail(1), other], 1)
  await button('More actions').click()
  await page.getByRole('group', { name: 'Snooze until…' }).getByRole('menuitem', { name: 'Next week' }).click()
  await expect.element(page.getByRole('heading', { level: 1 })).toHaveTextContent('Dinner')
  expect((await db.messages.get(idOf(1)))?.snoozeUntil).toBeGreaterThan(Date.now())
})

test('only mail in the inbox can be snoozed: nothing else would come back to it', async () => {
  await open([{ ...mail(1), folder: 'Archive' }], 1)
  await button('More actions').click()
  await expect.element(page.getByRole('menuitem', { name: 'Next week' })).toHaveAttribute('aria-disabled', 'true')
})

test('without a conversation the actions wait', async () => {
  useUi.getState().selectMail('gone')
  await expect.element(page.getByText('Select a message to read')).toBeVisible()
  for (const name of ['Expand reader', 'Reply (R)', 'Star (S)', 'Delete (#)', 'More actions']) {
    await expect.element(button(name)).toBeDisabled()
  }
})

const seen = async (uid: number) => (await db.messages.get(idOf(uid)))?.flags.seen
/** Lets the time pass after which shown mail counts as read, and everything that follows from it. */
async function keepReading(): Promise<void> {
  vi.advanceTimersByTime(MARK_READ_DELAY_MS)
  await db.messages.count()
}

test('what is shown for a moment is read, and what the user marks unread stays unread', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'], shouldAdvanceTime: true })
  await open([mail(1, { flags: READ }), mail(2, { flags: UNREAD })])
  await patchMessage(db, idOf(1), { flags: UNREAD })
  const [sender] = page.getByText('Ann Lee · Example').elements()
  await expect.poll(() => sender && getComputedStyle(sender).fontWeight).toBe('700')
  await keepReading()
  await expect.poll(() => seen(2)).toBe(true)

  await patchMessage(db, idOf(2), { flags: UNREAD })
  await putMessages(db, [mail(3, { flags: UNREAD })])
  await expect.poll(openTexts).toContain('Text 3')
  await keepReading()
  await expect.poll(() => seen(3)).toBe(true)
  expect([await seen(1), await seen(2)]).toEqual([false, false])
})

test('an answer that comes out of sight stays unread until it is scrolled to', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'], shouldAdvanceTime: true })
  await open([mail(1, { text: 'Long\n'.repeat(100), flags: READ })])
  await expect.poll(() => frames()[0]?.clientHeight).toBeGreaterThan(1000)
  // Read to its end, where the next sender's name comes up behind the reply buttons.
  document.querySelector('[data-reader-scroll]')?.scrollTo(0, 10_000)
  await putMessages(db, [mail(2, { flags: UNREAD })])
  await expect.poll(() => document.querySelectorAll('article').length).toBe(2)
  await keepReading()
  expect(await seen(2)).toBe(false)
  document.querySelector('article:last-child')?.scrollIntoView()
  await expect.poll(() => seen(2)).toBe(true)
})

test('who answers or archives what they read leaves alone an answer that they have yet to see', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  await open([mail(1, { text: 'Long\n'.repeat(100), flags: READ, cc: [{ email: 'bo@example.org' }] })])
  await expect.poll(() => frames()[0]?.clientHeight).toBeGreaterThan(1000)
  await putMessages(db, [mail(2, { flags: UNREAD })])
  await expect.poll(() => document.querySelectorAll('article').length).toBe(2)
  await expect.element(button('Reply all')).toBeVisible()
  for (const uid of [2, 1]) {
    document.querySelector(`article[data-mail-id="${idOf(uid)}"]`)?.scrollIntoView()
    await button('Reply (R)').click()
    await expect.poll(() => useCompose.getState().draft?.sourceMailId).toBe(idOf(uid))
    useCompose.getState().close()
  }
  // A list brings one's own letter back.
  await putMessages(db, [mail(3, { flags: UNREAD, from: { email: 'ME@example.org' } })])
  await expect.poll(() => document.querySelectorAll('article').length).toBe(3)
  await button('Archive (E)').click()
  await expect.poll(() => db.messages.toCollection().primaryKeys()).toEqual([idOf(2)])
})

test('an answer that comes behind a draft is read once the draft is closed', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'], shouldAdvanceTime: true })
  await open([mail(1, { text: 'Long\n'.repeat(5), flags: READ })])
  await button('Reply').last().click()
  await expect.poll(() => document.querySelector('[data-reader-scroll]')?.clientHeight).toBeLessThan(400)
  await putMessages(db, [mail(2, { flags: UNREAD })])
  await expect.poll(() => document.querySelectorAll('article').length).toBe(2)
  await keepReading()
  expect(await seen(2)).toBe(false)
  useCompose.getState().close()
  await expect.poll(() => seen(2)).toBe(true)
})

test('an answer that comes while the user is elsewhere is read once they are back', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'], shouldAdvanceTime: true })
  await open([mail(1, { flags: READ })])
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  await putMessages(db, [mail(2, { flags: UNREAD })])
  await expect.poll(openTexts).toContain('Text 2')
  await keepReading()
  expect(await seen(2)).toBe(false)
  focus.mockRestore()
  await expect.poll(() => seen(2)).toBe(true)
})

test('what came through two lists is read with the copy that shows', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'], shouldAdvanceTime: true })
  const post = { messageId: '<post@example.org>', date: 5, snippet: 'Post', flags: UNREAD }
  await open([mail(1, post), mail(2, post)])
  await expect.poll(openTexts).toEqual(['Text 2'])
  await keepReading()
  await expect.poll(async () => [await seen(1), await seen(2)]).toEqual([true, true])
})

test('mail that was marked unread before it counted as read stays so until it is opened again', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'], shouldAdvanceTime: true })
  await open([mail(1, { flags: UNREAD })])
  await markUnread.onMail(mail(1))
  await keepReading()
  expect(await seen(1)).toBe(false)
  useUi.getState().selectMail(null)
  await expect.element(page.getByText('Select a message to read')).toBeVisible()
  useUi.getState().selectMail(idOf(1))
  await expect.poll(openTexts).toEqual(['Text 1'])
  await keepReading()
  await expect.poll(() => seen(1)).toBe(true)
})

test('a message that can’t be drawn leaves the others of its conversation in sight', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  await open([mail(1, { flags: UNREAD, calendar: {} as never }), mail(2, { flags: READ })])
  await expect.element(page.getByText('This email could not be shown.')).toBeVisible()
  await expect.poll(openTexts).toEqual(['Text 2'])
  logged.mockRestore()
})
