import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import '../kit/theme.css'
import type { MailAccount } from '../../shared/mail-account.ts'
import { useApp } from '../state/app.ts'
import { DEFAULT_PREFS } from '../state/preferences.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import { makeMessage } from '../testing/make-message.ts'
import { useCompose } from './compose-store.ts'
import { Composer } from './composer.tsx'
import { openComposer } from './open-composer.ts'
import { loadContacts } from './recipients/load-contacts.ts'

const compose = () => useCompose.getState()
const card = () => page.getByRole('dialog')
const body = () => page.getByRole('textbox', { name: 'Message body' })
const to = () => page.getByRole('combobox', { name: 'To' })
const person = (name: string) => page.getByRole('button', { name, exact: true })

let root: Root
// Before any address field gets the focus: the contacts are read once.
beforeAll(() =>
  putMessages(db, [
    makeMessage({ uid: 0, from: { name: 'Berg, Lu', email: 'lu@example.org' } }),
    makeMessage({ uid: 1 }),
    makeMessage({ uid: 2, from: { name: 'Leo', email: 'leo@example.org' } })
  ])
)
beforeEach(() => {
  useApp.getState().setAccounts([{ id: 'account', email: 'me@example.org', displayName: 'Me' } as MailAccount])
  useApp.getState().setPrefs(DEFAULT_PREFS)
  const element = document.createElement('div')
  document.body.append(element)
  root = createRoot(element)
  root.render(
    <div id="room" style={{ height: 800, width: 600 }} className="relative flex flex-col">
      <div className="min-h-[120px] flex-1 overflow-auto">The mail above.</div>
      <Composer />
    </div>
  )
})
afterEach(() => {
  vi.restoreAllMocks()
  compose().close()
  root.unmount()
  document.body.replaceChildren()
})

test('a new message begins with its recipient, an answer with its text', async () => {
  await openComposer('new')
  await expect.element(to()).toHaveFocus()
  await userEvent.keyboard('bob@example.org{Tab}Lunch{Tab}Hello')
  expect(compose().draft).toMatchObject({ to: 'bob@example.org', subject: 'Lunch', text: 'Hello' })
  compose().close()
  await openComposer('reply', makeMessage({ text: 'Lunch?' }))
  await expect.element(body()).toHaveFocus()
  await userEvent.keyboard('Yes')
  expect(compose().draft).toMatchObject({ text: 'Yes', to: 'Ann Lee <ann@example.org>' })
  await expect.element(card()).toHaveAccessibleName('Reply')
})

test('a folded draft keeps its text, its cursor and what can be undone', async () => {
  await openComposer('reply', makeMessage())
  await expect.element(body()).toHaveFocus()
  await userEvent.keyboard('Yes')
  await page.getByRole('button', { name: 'Expand' }).click()
  await page.getByRole('button', { name: 'Minimize' }).click()
  await expect.element(body()).not.toBeInTheDocument()
  await page.getByRole('button', { name: /^Continue writing Re: Message 1/ }).click()
  expect(compose().layout).toBe('docked')
  await expect.element(body()).toHaveFocus()
  await userEvent.keyboard('{Control>}z{/Control}')
  // On a busy machine, what was typed takes more than one step back.
  expect(['', 'Y', 'Ye']).toContain(compose().draft?.text)
})

test('whoever looks elsewhere while writing goes on where they were', async () => {
  await openComposer('reply', makeMessage())
  await expect.element(body()).toHaveFocus()
  await userEvent.keyboard('Yes')
  root.render(null)
  await expect.element(body()).not.toBeInTheDocument()
  root.render(<Composer />)
  await expect.element(body()).toHaveFocus()
  await userEvent.keyboard(', gladly')
  expect(compose().draft?.text).toBe('Yes, gladly')
})

test('a click beside the fields or on a button leads to where the cursor was', async () => {
  await openComposer('reply', makeMessage())
  await expect.element(body()).toHaveFocus()
  await page.getByRole('button', { name: 'Expand' }).click()
  await expect.element(body()).toHaveFocus()
  await userEvent.keyboard('Yes{Control>}a{/Control}')
  await page.getByText('me@example.org').click()
  await expect.element(body()).toHaveFocus()
  await userEvent.keyboard(', gladly')
  expect(compose().draft?.text).toBe('Yes, gladly')
  const subject = page.getByRole('textbox', { name: 'Subject' })
  await subject.click()
  await page.getByRole('button', { name: 'Minimize' }).click()
  await page.getByRole('button', { name: /^Continue writing/ }).click()
  await expect.element(subject).toHaveFocus()
  // The mail above may have had the keyboard meanwhile.
  ;(subject.element() as HTMLElement).blur()
  await page.getByRole('button', { name: 'Formatting' }).click()
  await expect.element(subject).toHaveFocus()
})

test('a click leads into the text while the AI writes, but not once the letter is on its way', async () => {
  await openComposer('reply', makeMessage())
  await expect.element(body()).toHaveFocus()
  compose().setAi({ status: 'streaming' })
  await page.getByRole('textbox', { name: 'Subject' }).click()
  await body().click()
  await expect.element(body()).toHaveFocus()
  await page.getByRole('button', { name: 'Expand' }).click()
  compose().setAi({ status: 'idle' })
  await userEvent.keyboard('Gladly')
  const { draft, restate } = compose()
  expect(draft?.text).toBe('Gladly')
  if (draft) restate({ ...draft, sendingSince: 1 })
  await page.getByRole('button', { name: 'Show the email' }).click()
  await expect.element(body()).not.toHaveFocus()
})

test('whoever attaches a file goes on with the text', async () => {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockReturnValue()
  await openComposer('new')
  await page.getByRole('textbox', { name: 'Subject' }).click()
  await page.getByRole('button', { name: /^Add attachment/ }).click()
  await userEvent.keyboard('Dear Ann')
  expect(compose().draft).toMatchObject({ subject: '', text: 'Dear Ann' })
})

test('a menu that was opened by mouse can be used by key', async () => {
  await openComposer('reply', makeMessage())
  await expect.element(body()).toHaveFocus()
  await page.getByRole('button', { name: 'Draft options' }).click()
  await expect.element(page.getByRole('menu')).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(compose().draft).toBeNull()
})

test('text stays selected where selecting it ends beside it', async () => {
  await openComposer('reply', makeMessage())
  await expect.element(body()).toHaveFocus()
  await userEvent.keyboard('Yes{Control>}a{/Control}')
  // The browser tells such a click to what holds both ends.
  body().element().closest<HTMLElement>('.cursor-text')?.click()
  await new Promise(requestAnimationFrame)
  await userEvent.keyboard('No')
  expect(compose().draft?.text).toBe('No')
})

test('people are suggested for the address being typed, by key or by click', async () => {
  await openComposer('new')
  await expect.element(to()).toHaveFocus()
  await userEvent.keyboard('bob@example.org, le')
  await expect.element(page.getByRole('option')).toHaveLength(2)
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(compose().draft?.to).toBe('bob@example.org, Ann Lee <ann@example.org>, ')
  // The list begins anew.
  await userEvent.keyboard('{Backspace}{Backspace}le{Enter}')
  expect(compose().draft?.to).toBe('bob@example.org, Leo <leo@example.org>, ')
  await userEvent.keyboard('le')
  await page.getByRole('option', { name: 'Ann' }).click()
  expect(compose().draft?.to).toBe('bob@example.org, Leo <leo@example.org>, Ann Lee <ann@example.org>, ')
  await expect.element(to()).toHaveFocus()
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(to()).toHaveValue('le')
})

test('behind a surname and its comma, those who bear it come first', async () => {
  await openComposer('new')
  await expect.element(to()).toHaveFocus()
  await userEvent.keyboard('berg, l')
  await expect.element(page.getByRole('option')).toHaveLength(3)
  await userEvent.keyboard('{Enter}')
  expect(compose().draft?.to).toBe('"Berg, Lu" <lu@example.org>, ')
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(to()).toHaveValue('l')
  expect(compose().draft?.to).toBe('berg, l')
})

test('people show by name unless it deceives, and what can’t be sent to is marked', async () => {
  await openComposer('new')
  const names = ['Ann Lee <ann@x.test>', '"@boss@x.test" <eve@x.test>', '\u3164 <bo@x.test>', 'Invalid address: nobody']
  compose().update({ to: 'Ann Lee <ann@x.test>, "@boss@x.test" <eve@x.test>, \u3164 <bo@x.test>, nobody, ' })
  await expect.element(person('Invalid address: nobody')).toBeVisible()
  expect(names.map((name) => person(name).element().textContent)).toEqual([
    'Ann Lee',
    'eve@x.test',
    'bo@x.test',
    'nobody'
  ])
})

test('whoever fills the line leaves room for the cursor beside them', async () => {
  await openComposer('new')
  const name = `${'a'.repeat(60)}@${'b'.repeat(60)}.example.org`
  compose().update({ to: `${name}, ` })
  await expect.element(person(name)).toBeVisible()
  const input = to().element()
  const field = input.closest('label')
  expect(input.getBoundingClientRect().top).toBe(person(name).element().getBoundingClientRect().top)
  expect(field?.scrollWidth).toBe(field?.clientWidth)
  await person(name).dblClick()
  await expect.element(to()).toHaveValue(name)
  expect(field?.scrollWidth).toBe(field?.clientWidth)
})

test('whoever is clicked can be cut into another field, and a double click corrects them', async () => {
  await openComposer('new')
  compose().update({ to: 'ann@x.test, bob@x.test, ev', showBcc: true })
  await person('ann@x.test').click()
  await userEvent.keyboard('{Control>}x{/Control}')
  await page.getByRole('combobox', { name: 'Bcc' }).click()
  await userEvent.keyboard('{Control>}v{/Control}cat')
  await person('bob@x.test').dblClick()
  await userEvent.keyboard('dan@x.test')
  await body().click()
  await to().click()
  await userEvent.keyboard('e')
  expect(compose().draft).toMatchObject({ to: 'dan@x.test, eve', bcc: 'ann@x.test, cat' })
})

test('a correction ends with a click beside the people or by one Escape, and comes back with what was chosen', async () => {
  await openComposer('new')
  compose().update({ to: 'bob@x.co' })
  await person('bob@x.co').dblClick()
  const field = to().element().closest('label') as HTMLElement
  await userEvent.click(field, { position: { x: field.offsetWidth - 4, y: 20 } })
  await userEvent.keyboard('ann@x.test{Enter}')
  await person('bob@x.co').dblClick()
  await userEvent.keyboard('le')
  await page.getByRole('option', { name: 'Leo' }).click()
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(to()).toHaveValue('le')
  await expect.element(page.getByRole('option').first()).toBeVisible()
  await userEvent.keyboard('{Escape}eve')
  expect(compose().draft?.to).toBe('bob@x.co, ann@x.test, eve')
})

test('the name of a field leads into it', async () => {
  await openComposer('new')
  await page.getByText('Subject', { exact: true }).click()
  await userEvent.keyboard('Lunch')
  expect(compose().draft?.subject).toBe('Lunch')
})

test('a click into the text takes nobody out who was chosen before', async () => {
  await openComposer('new')
  compose().update({ to: 'ann@x.test, bobb' })
  await person('ann@x.test').click()
  await to().click()
  await userEvent.keyboard('{End}{Backspace}')
  expect(compose().draft?.to).toBe('ann@x.test, bob')
})

test('a whole address becomes a person once its field is left, but not for a look into another window', async () => {
  await openComposer('new')
  await expect.element(to()).toHaveFocus()
  await userEvent.keyboard('bob@x.co')
  to()
    .element()
    .dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  await userEvent.keyboard('m{Tab}')
  await expect.element(person('bob@x.com')).toBeVisible()
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}ev{Tab}{Shift>}{Tab}{/Shift}e')
  expect(compose().draft?.to).toBe('bob@x.com, eve')
})

test('whoever is dropped grows together with nobody and stays when the next is typed', async () => {
  await openComposer('new')
  await expect.element(to()).toHaveFocus()
  await userEvent.keyboard('ev')
  const dataTransfer = new DataTransfer()
  dataTransfer.setData('text/plain', 'ann@x.test')
  to()
    .element()
    .dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }))
  await userEvent.keyboard('bob')
  expect(compose().draft?.to).toBe('ev, ann@x.test, bob')
})

test('a letter can be sent from each of its fields by key', async () => {
  await openComposer('new')
  await expect.element(to()).toHaveFocus()
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  expect(useUi.getState().toasts.map(({ message }) => message)).toEqual(['Add at least one recipient.'])
  useUi.setState({ toasts: [] })
})

test('files come by dialog, by the keys and by dropping them anywhere on the card', async () => {
  await openComposer('new')
  await expect.element(to()).toHaveFocus()
  const picker = card().element().querySelector('input[type=file]') as HTMLInputElement
  const opened = vi.spyOn(picker, 'click').mockImplementation(() => {})
  await userEvent.keyboard('{Control>}{Shift>}a{/Shift}{/Control}')
  await page.getByRole('button', { name: /^Add attachment/ }).click()
  expect(opened).toHaveBeenCalledTimes(2)
  const announced = card().element().querySelector('[aria-live]')
  await userEvent.upload(picker, new File(['x'], 'picked.txt'))
  await expect.element(page.getByText('picked.txt')).toBeVisible()
  expect(announced?.textContent).toContain('picked.txt')

  const data = new DataTransfer()
  data.items.add(new File(['x'], 'dropped.txt'))
  const drag = (type: string, dataTransfer = data) =>
    body()
      .element()
      .dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }))
  drag('dragenter')
  await expect.element(page.getByText('Drop files to attach')).toBeVisible()
  drag('drop')
  await expect.element(page.getByText('dropped.txt')).toBeVisible()
  await expect.element(page.getByText('Drop files to attach')).not.toBeInTheDocument()
  expect(compose().draft?.text).toBe('')

  data.setData('text/plain', '/home/ann/dropped.txt')
  to()
    .element()
    .dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer: data }))
  expect(compose().draft?.to).toBe('')

  const text = new DataTransfer()
  text.setData('text/plain', 'words')
  drag('dragenter', text)
  await expect.element(page.getByText('Drop files to attach')).not.toBeInTheDocument()
})

test('the card is as high as the user pulls it, and the mail above stays in view', async () => {
  await openComposer('reply', makeMessage())
  await expect.element(body()).toHaveFocus()
  const handle = page.getByRole('separator', { name: 'Resize the composer' })
  await expect.element(handle).toBeVisible()
  const element = handle.element()
  element.setPointerCapture = () => {}
  const height = () => card().element().getBoundingClientRect().height
  const send = (type: string, clientY: number) =>
    element.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, pointerId: 1, button: 0, clientY }))
  const pull = (by: number) => {
    send('pointerdown', 300)
    send('pointermove', 300 + by)
    send('pointerup', 300 + by)
  }
  pull(2)
  expect(useApp.getState().prefs.composerHeight).toBeNull()
  pull(-1000)
  expect(useApp.getState().prefs.composerHeight).toBe(664)
  await expect.poll(() => height()).toBe(664)
  handle.element().focus()
  await userEvent.keyboard('{Home}')
  await expect.poll(() => height()).toBe(350)
  // A double-click lets it fit its text again, unless it ends a drag.
  const doubleClick = () => element.dispatchEvent(new MouseEvent('dblclick', { bubbles: true }))
  doubleClick()
  expect(useApp.getState().prefs.composerHeight).toBe(350)
  pull(0)
  doubleClick()
  expect(useApp.getState().prefs.composerHeight).toBeNull()
})

test('while all mail is read anew, those known before are suggested, and nobody takes their place', async () => {
  await openComposer('new')
  await expect.element(to()).toHaveFocus()
  await userEvent.keyboard('an')
  await expect.element(page.getByRole('option')).toHaveLength(1)
  compose().close()
  const later = [3, 4].map((uid) => makeMessage({ uid, from: { name: 'Anna', email: 'anna@example.org' } }))
  const rows = [...(await db.messages.toArray()), ...later]
  const reading = Promise.withResolvers<typeof rows>()
  const toArray = () => reading.promise
  vi.spyOn(db.messages, 'where').mockReturnValue({ above: () => ({ limit: () => ({ toArray }) }) } as never)
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000)
  await openComposer('new')
  await expect.element(to()).toHaveFocus()
  await userEvent.keyboard('an')
  await expect.element(page.getByRole('option')).toHaveLength(1)
  reading.resolve(rows)
  await loadContacts()
  await userEvent.keyboard('{Enter}an{Enter}')
  expect(compose().draft?.to).toBe('Ann Lee <ann@example.org>, Anna <anna@example.org>, ')
})
