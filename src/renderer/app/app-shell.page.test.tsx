import { Dexie } from 'dexie'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import type { AiAccount } from '../../bridge/ai-account.ts'
import type { SendResult } from '../../bridge/mail.ts'
import { useCompose } from '../composer/compose-store.ts'
import { createDraft } from '../composer/create-draft.ts'
import { createDemoBridge } from '../demo/demo-bridge.ts'
import { addTodo } from '../insights/todos.ts'
import { useApp } from '../state/app.ts'
import { getBridge, provideDemoBridge } from '../state/bridge.ts'
import { TOAST_TTL_MS } from '../state/toasts.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import type { SyncState } from '../store/sync-state.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { until } from '../testing/until.ts'
import { AppShell } from './app-shell.tsx'
import { runAppCommand, runDesktopCommand } from './commands/desktop-commands.ts'

provideDemoBridge(createDemoBridge)

// The newest first, as the list has them.
const [first, second, third] = [3, 2, 1].map((uid) => makeMessage({ uid })) as [Mail, Mail, Mail]
type Mail = ReturnType<typeof makeMessage>

const ui = useUi.getState
const press = (keys: string) => userEvent.keyboard(keys)
const row = ({ subject }: Mail) => page.getByTestId('mail-row').filter({ hasText: subject })
const opened = () => ui().selectedMailId
const checked = () => [...ui().checked.ids].sort()
const unread = async () => (await db.messages.toArray()).filter(({ flags }) => !flags.seen).map(({ id }) => id)

let root: Root
beforeEach(async () => {
  ui().dismissOnboarding()
  await clearDatabase()
  await putMessages(
    db,
    [first, second, third].map((mail) => ({ ...mail, flags: { ...mail.flags, seen: true } }))
  )
  const frame = document.body.appendChild(document.createElement('div'))
  frame.style.height = '100vh'
  root = createRoot(frame)
  root.render(<AppShell />)
  await expect.element(row(third)).toBeVisible()
})
afterEach(async () => {
  root.unmount()
  document.body.replaceChildren()
  useUi.setState(useUi.getInitialState())
  useCompose.getState().close()
  await page.viewport(1440, 900)
})

test('the smallest window holds the sidebar, the list and an open mail', async () => {
  await page.viewport(1080, 640)
  ui().toggleSidebar()
  ui().selectMail(first.id)
  const reader = page.getByRole('region', { name: 'Reader' })
  await expect.element(reader).toBeVisible()
  expect(reader.element().getBoundingClientRect().right).toBeLessThanOrEqual(1080)
})

test('a long folder name is cut short, and the sidebar stays where it is', async () => {
  const folder = { path: 'Insurance', name: 'Insurance and contracts of the whole family', delimiter: '/' }
  vi.spyOn(getBridge().mail, 'listFolders').mockResolvedValue([folder])
  const accounts = await getBridge().accounts.list()
  useApp.setState({ accounts })
  onTestFinished(() => {
    vi.restoreAllMocks()
    useApp.setState({ accounts: [] })
  })
  ui().toggleSidebar()
  for (const { provider } of accounts) ui().expandNav(`group:${provider}`)
  const row = page.getByRole('button', { name: folder.name }).first()
  await expect.element(row).toBeVisible()
  const sidebar = page.getByRole('complementary', { name: 'Sidebar' }).element().getBoundingClientRect()
  expect(row.element().getBoundingClientRect().right).toBeLessThan(sidebar.right)
})

test('in a window too narrow for all panes, the sidebar comes when it is asked for, and the list makes room', async () => {
  await page.viewport(720, 640)
  ui().toggleSidebar()
  await row(first).click()
  const reader = page.getByRole('region', { name: 'Reader' })
  await page.getByRole('button', { name: 'Show sidebar' }).click()
  await expect.element(page.getByRole('navigation', { name: 'Mailboxes' })).toBeVisible()
  expect(reader.element().getBoundingClientRect().right).toBeLessThanOrEqual(720)
  await page.getByRole('button', { name: 'Hide sidebar' }).click()
  await expect.element(page.getByRole('button', { name: 'Show sidebar' })).toBeVisible()
})

test('in a window too narrow for all panes, a draft that is folded away gives the list back', async () => {
  await page.viewport(720, 640)
  useCompose.getState().open(createDraft('account'))
  await expect.element(page.getByTestId('mail-list')).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Minimize' }).click()
  await row(first).click()
  await page.getByRole('button', { name: 'Close (Esc)' }).click()
  await expect.element(row(first)).toBeVisible()
  await page.getByRole('button', { name: 'Continue writing' }).click()
  await expect.element(page.getByRole('dialog', { name: 'New message' })).toBeVisible()
})

test('in a window too narrow for all panes, a folder that is chosen shows, and a draft or the assistant makes room', async () => {
  await page.viewport(720, 640)
  const inbox = page.getByRole('button', { name: /^Inbox/ })
  useCompose.getState().open(createDraft('account'))
  ui().setAssistantOpen(true)
  await expect.element(page.getByTestId('mail-list')).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Show sidebar' }).click()
  await inbox.click()
  await expect.element(row(first)).toBeVisible()
  await page.getByRole('button', { name: 'Continue writing' }).click()
  await expect.element(page.getByRole('dialog', { name: 'New message' })).toBeVisible()
})

test('what is typed while a letter is being sent moves on, and never gets into one that comes back', async () => {
  const outcomes = [Promise.withResolvers<SendResult>(), Promise.withResolvers<SendResult>()]
  const send = vi.spyOn(getBridge().mail, 'send')
  onTestFinished(() => send.mockRestore())
  for (const { promise } of outcomes) send.mockReturnValueOnce(promise)
  await press('j')
  useCompose.getState().open({ ...createDraft('account'), to: 'ann@example.org', subject: 'Hi' })
  const body = page.getByRole('textbox', { name: 'Message body' })
  await expect.element(body).toHaveFocus()
  await press('Hello{Control>}{Enter}{/Control}')
  await until(() => send.mock.calls.length === 1)
  await press('je')
  expect(opened()).toBe(second.id)
  outcomes[0]?.reject(new Error('The server is busy.'))
  await until(() => useCompose.getState().draft?.sendingSince === undefined)
  await press('ek {Enter}{Control>}{Enter}{/Control}')
  await until(() => send.mock.calls.length === 2)
  expect(send.mock.lastCall?.[0]).toMatchObject({ text: 'Hello' })
  expect(await db.messages.count()).toBe(3)
  outcomes[1]?.resolve({ rejected: [] } as unknown as SendResult)
  await until(() => useCompose.getState().draft === null)
  await expect.poll(() => document.activeElement).toBe(row(first).element())
})

test('an undo that comes before its notice takes back the last archive', async () => {
  // The first notice has to outlast all of this on any machine.
  const { setTimeout } = globalThis
  const timers = vi.spyOn(globalThis, 'setTimeout')
  timers.mockImplementation((run, delay) => setTimeout(run, delay === TOAST_TTL_MS ? 60_000 : delay))
  onTestFinished(() => timers.mockRestore())
  await db.syncStates.put({ accountId: 'account', folder: 'INBOX', uidValidity: 1 } as SyncState)
  await press('je')
  await until(() => ui().toasts.length === 1)
  const busy = Promise.withResolvers<void>()
  const blocking = db.transaction('rw', db.messages, db.heldMoves, () => Dexie.waitFor(busy.promise))
  await press('e')
  await expect.element(row(second)).not.toBeInTheDocument()
  await press('{Control>}z{/Control}')
  busy.resolve()
  await blocking
  await expect.element(row(second)).toBeVisible()
  expect(await db.messages.toCollection().primaryKeys()).toEqual([third.id, second.id])
  await press('{Control>}z{/Control}')
  await expect.element(row(first)).toBeVisible()
})

let clickedAt = 0

/** Made by hand: on a busy machine a driver's clicks are further apart than anyone's. */
async function doubleClick(name: string, apart = 150): Promise<void> {
  const button = page.getByRole('button', { name }).first()
  await expect.element(button).toBeEnabled()
  const { x, y, width, height } = button.element().getBoundingClientRect()
  const place = { clientX: x + width / 2, clientY: y + height / 2, bubbles: true, cancelable: true }
  clickedAt += 1000
  for (const detail of [1, 2]) {
    const target = detail === 1 ? button.element() : document.elementFromPoint(place.clientX, place.clientY)
    const press = new PointerEvent('pointerdown', place)
    Object.defineProperty(press, 'timeStamp', { value: clickedAt })
    clickedAt += apart
    target?.dispatchEvent(press)
    target?.dispatchEvent(new MouseEvent('click', { ...place, detail }))
    await new Promise(requestAnimationFrame)
    if (detail === 2) target?.dispatchEvent(new MouseEvent('dblclick', place))
  }
}

test('a double click presses only what its first click has hit', async () => {
  await doubleClick('Show sidebar')
  await expect.element(page.getByRole('navigation', { name: 'Mailboxes' })).toBeVisible()
  expect(useCompose.getState().draft).toBeNull()
  await row(first).click()
  await doubleClick('Delete (#)')
  await expect.element(row(first)).not.toBeInTheDocument()
  await expect.element(row(second)).toBeVisible()
})

test('after a click in the reader the keyboard is with the mail, not on the button', async () => {
  const reader = page.getByRole('region', { name: 'Reader' })
  const more = reader.getByRole('button', { name: 'More actions' })
  await row(first).click()
  await more.click()
  await page.getByRole('menuitem', { name: 'Mark as unread' }).click()
  await expect.element(row(first)).toHaveFocus()
  // Whoever opens the menu by key goes on from its button.
  ;(more.element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}{Enter}')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  await expect.element(more).toHaveFocus()
  await page.getByPlaceholder('Search mail').click()
  await reader.getByRole('button', { name: 'Delete (#)' }).click()
  await expect.element(row(second)).toHaveFocus()
  await reader.getByRole('button', { name: 'Star (S)' }).click()
  await userEvent.tab()
  await expect.element(reader.getByRole('button', { name: 'Archive (E)' })).toHaveFocus()
})

test('after a tap on the answer to an invitation the space bar doesn’t send it again', async () => {
  const accounts = await getBridge().accounts.list()
  useApp.setState({ accounts })
  const answer = vi.spyOn(getBridge().mail, 'respondToInvite')
  answer.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 100)))
  onTestFinished(() => {
    answer.mockRestore()
    useApp.setState({ accounts: [] })
  })
  const meeting = { uid: 'tea', title: 'Tea', start: 0, end: 3_600_000, allDay: false, sequence: 0 }
  await putMessages(db, [
    { ...first, to: accounts, calendar: { ...meeting, method: 'REQUEST', status: 'needs-action' } }
  ])
  await row(first).click()
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect.element(page.getByRole('button', { name: 'Accepted' })).toBeEnabled()
  await press(' ')
  await expect.element(row(first)).toHaveFocus()
  expect(answer).toHaveBeenCalledOnce()
})

test('after a letter that was begun by a click the keyboard is with the mail', async () => {
  useApp.setState({ accounts: await getBridge().accounts.list() })
  onTestFinished(() => useApp.setState({ accounts: [] }))
  await row(first).click()
  await page.getByRole('button', { name: /^Compose/ }).click()
  await expect.element(page.getByRole('combobox', { name: 'To' })).toHaveFocus()
  await page.getByRole('region', { name: 'Reader' }).getByRole('button', { name: 'Star (S)' }).click()
  await page.getByRole('button', { name: 'Minimize' }).click()
  await expect.element(row(first)).toHaveFocus()
})

test.each([150, 400])(
  'a double click of %d ms corrects whom it has first hit, though they move away',
  async (apart) => {
    const others = ['Cat', 'Dan', 'Eve', 'Fay', 'Gus', 'Hal', 'Ida'].map((name) => `${name} <${name}@example.org>`)
    const to = `Ann <ann.with.a.long.address@example.org>, Leo <leo@example.org>, ${others.join(', ')}`
    useCompose.getState().open({ ...createDraft('account'), to })
    await expect.element(page.getByRole('textbox', { name: 'Message body' })).toHaveFocus()
    await doubleClick('Ann <')
    await doubleClick('Leo <', apart)
    await press('bob@example.org')
    expect(useCompose.getState().draft?.to).toBe(`${to.replace('Leo <leo@example.org>', 'bob@example.org')}, `)
  }
)

test('undoing once too often changes no other field', async () => {
  useCompose.getState().open(createDraft('account'))
  await page.getByRole('combobox', { name: 'To' }).fill('')
  await press('ann@example.org')
  await page.getByRole('textbox', { name: 'Subject' }).click()
  await press('Lunch{Control>}zzz{/Control}')
  expect(useCompose.getState().draft).toMatchObject({ to: 'ann@example.org', subject: '' })
})

test('keys step through the list and act on the open mail, or on all that is checked', async () => {
  await press('j')
  expect(opened()).toBe(first.id)
  await press('{ArrowDown}u')
  expect(opened()).toBe(second.id)
  await expect.poll(unread).toEqual([second.id])

  await press('x{Shift>}{ArrowDown}{/Shift}')
  expect(checked()).toEqual([second.id, third.id].sort())
  await press('e')
  await expect.poll(() => db.messages.toCollection().primaryKeys()).toEqual([first.id])
  expect(opened()).toBe(first.id)
  expect(checked()).toEqual([])
})

test('Enter right after a step stays with the mail that the step has opened', async () => {
  await press('j')
  await expect.poll(() => document.activeElement).toBe(row(first).element())
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'j' }))
  // What the browser makes of Enter.
  if (document.activeElement instanceof HTMLElement) document.activeElement.click()
  expect(opened()).toBe(second.id)
})

test('a key pressed again at once acts on the mail that opens next', async () => {
  await press('jjj')
  expect(opened()).toBe(third.id)
  for (const _ of ['third', 'second']) window.dispatchEvent(new KeyboardEvent('keydown', { key: 'e' }))
  await expect.poll(() => db.messages.toCollection().primaryKeys()).toEqual([first.id])
  expect(opened()).toBe(first.id)
})

test('Escape first clears what is checked, then closes the mail and returns to its row', async () => {
  await press('jx{Escape}')
  expect([checked(), opened()]).toEqual([[], first.id])
  await press('{Escape}')
  expect(opened()).toBeNull()
  await expect.poll(() => document.activeElement).toBe(row(first).element())
})

test('keys pause while the user types; only the sidebar’s goes on', async () => {
  await press('j/j')
  expect([ui().search, opened()]).toEqual(['j', first.id])
  await press('{Control>}/{/Control}')
  expect(ui().sidebarCollapsed).toBe(false)
  // The key in the same place that types "-" makes the page smaller.
  const zoomOut = new KeyboardEvent('keydown', { key: '-', code: 'Slash', ctrlKey: true, bubbles: true })
  document.body.dispatchEvent(zoomOut)
  expect(ui().sidebarCollapsed).toBe(false)
})

test('behind a dialog neither keys nor menus do anything', async () => {
  await press('?')
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await press('j{Control>}/{/Control}')
  await runDesktopCommand('toggle-sidebar')
  await runDesktopCommand('add-account')
  expect([opened(), ui().sidebarCollapsed, ui().addAccountOpen]).toEqual([null, true, false])
})

test('after a dialog the keyboard is with the mail, and not in a search that was left', async () => {
  await press('j/{Escape}')
  // What was left is forgotten with the next frame.
  await new Promise(requestAnimationFrame)
  await press('?')
  await expect.element(page.getByRole('dialog')).toBeVisible()
  await press('{Escape}')
  await expect.poll(() => document.activeElement).toBe(row(first).element())
})

test('after the settings, whoever was writing writes on', async () => {
  useCompose.getState().open({ ...createDraft('account'), to: 'ann@example.org' })
  const body = page.getByRole('textbox', { name: 'Message body' })
  await expect.element(body).toHaveFocus()
  ui().openSettings('inbox')
  await page.getByRole('radio', { name: 'Card View' }).click()
  await press('{Escape}')
  await expect.element(body).toHaveFocus()
})

test('a view that opens from another has the keyboard, and not what had it before', async () => {
  ui().setView({ kind: 'replies' })
  for (const name of ['Settings', 'Check inbox']) {
    const button = page.getByRole('button', { name, exact: true })
    await expect.element(button).toBeVisible()
    ;(button.element() as HTMLElement).focus()
    await expect.poll(() => document.activeElement).toBe(button.element())
  }
  ui().setView({ kind: 'todo' })
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Calendar')
})

test('a notice opens its mail, unless a draft or nothing is there', async () => {
  ui().openSettings()
  ui().setView({ kind: 'mailbox', role: 'sent' })
  await runAppCommand({ type: 'open-mail', mailId: second.id })
  expect([opened(), ui().view.kind, ui().settings.open]).toEqual([second.id, 'inbox', false])

  await runAppCommand({ type: 'open-mail', mailId: 'gone' })
  expect([opened(), ui().toasts.at(-1)?.message]).toEqual([second.id, 'That email is no longer in your inbox.'])

  useCompose.getState().open(createDraft('account'))
  await runAppCommand({ type: 'open-mail', mailId: first.id })
  expect(opened()).toBe(second.id)
})

test('in the calendar, keys step through the mails of the to-dos but check none, as nothing would show it', async () => {
  await addTodo({ title: 'Answer', dueAt: 1, mail: third })
  await addTodo({ title: 'Pay', dueAt: 2, mail: first })
  ui().setView({ kind: 'todo' })
  await until(() => ui().visibleIds.length === 2)
  await press('j')
  expect(opened()).toBe(third.id)
  await press('x')
  expect(checked()).toEqual([])
  await press('{Shift>}{ArrowDown}{/Shift}')
  expect(checked()).toEqual([])
})

test('beside the open assistant whatever is typed is a question, also while its mail is being answered', async () => {
  useApp.setState({ ai: { signedIn: true, email: 'me@mail.test', quota: null } as AiAccount })
  onTestFinished(() => useApp.setState({ ai: null }))
  await press('j{Control>}j{/Control}')
  const box = page.getByRole('textbox', { name: 'Ask Pelliwick AI' })
  const leaveBox = () => page.getByRole('log').click({ position: { x: 5, y: 5 } })
  await expect.element(box).toHaveFocus()
  await leaveBox()
  await expect.element(box).not.toHaveFocus()
  await runDesktopCommand('archive')
  await press('{ArrowDown}compare these? #')
  await expect.element(box).toHaveValue('compare these? #')

  await leaveBox()
  const answer = makeMessage({ uid: 4, subject: 'Re: all', threadId: first.threadId, date: first.date + 1 })
  await putMessages(db, [answer])
  await expect.poll(opened).toBe(answer.id)
  await press('xe')
  for (const name of ['Remove this email', 'New chat']) {
    await page.getByRole('button', { name }).click()
    await press('u')
  }
  await expect.element(box).toHaveValue('compare these? #xeuu')
  expect([checked(), await unread()]).toEqual([[], [answer.id]])
  expect(await db.messages.count()).toBe(4)

  row(first).element().focus()
  await press('e')
  await expect.poll(() => db.messages.count()).toBe(2)
})
