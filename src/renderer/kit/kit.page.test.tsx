import { Suspense, useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import './theme.css'
import { ConfirmDialog, confirmAction } from './confirm.tsx'
import { Dialog } from './dialog.tsx'
import { fetchedInIdle } from './fetched-in-idle.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from './menu.tsx'
import { PopoverClose, PopoverContent, PopoverRoot, PopoverTrigger } from './popover.tsx'
import { ResizeHandle } from './resize-handle.tsx'
import { SettingsRow } from './settings-widgets.tsx'
import { Switch } from './switch.tsx'
import { undoAtOnce } from './undo-at-once.ts'

let root: Root
beforeEach(() => {
  const element = document.createElement('div')
  document.body.append(element)
  root = createRoot(element)
})
afterEach(() => root.unmount())

test('a dialog asks to close and stays until it is let go', async () => {
  const onOpenChange = vi.fn()
  root.render(
    <Dialog open onOpenChange={onOpenChange} title="Add account">
      <p>content</p>
    </Dialog>
  )
  const dialog = page.getByRole('dialog', { name: 'Add account' })
  await expect.element(dialog).toHaveAccessibleDescription('Add account')
  await userEvent.keyboard('{Escape}')
  await dialog.getByRole('button', { name: 'Close' }).click()
  expect(onOpenChange.mock.calls).toEqual([[false], [false]])
  await expect.element(dialog).toBeVisible()
})

test('what was fetched in the idle shows at once, without an empty moment', async () => {
  const load = vi.fn(async () => () => <p>There</p>)
  const Part = fetchedInIdle(load)
  await vi.waitUntil(() => load.mock.settledResults.length > 0)
  flushSync(() =>
    root.render(
      <Suspense fallback="Nothing yet">
        <Part />
      </Suspense>
    )
  )
  expect(document.body.textContent).toContain('There')
})

test('a question is answered by its buttons and by Escape', async () => {
  root.render(<ConfirmDialog />)
  const first = confirmAction('Remove it?', 'Remove')
  await page.getByRole('button', { name: 'Remove' }).click()
  expect(await first).toBe(true)
  const second = confirmAction('Remove it?')
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  expect(await second).toBe(false)
})

test('a click anywhere on a row operates its control', async () => {
  const onChange = vi.fn()
  root.render(<SettingsRow title="Notices" control={(names) => <Switch {...names} checked onChange={onChange} />} />)
  await page.getByText('Notices').click()
  expect(onChange).toHaveBeenCalledTimes(1)
  await expect.element(page.getByRole('checkbox', { name: 'Notices' })).not.toHaveAttribute('aria-describedby')
})

test('a menu runs what is chosen by key, and nothing that is disabled', async () => {
  const onSelect = vi.fn()
  root.render(
    <MenuRoot>
      <MenuTrigger>
        <button type="button">Move</button>
      </MenuTrigger>
      <MenuContent>
        <MenuItem disabled onSelect={() => onSelect('no')}>
          Archive
        </MenuItem>
        <MenuItem onSelect={() => onSelect('trash')}>Trash</MenuItem>
      </MenuContent>
    </MenuRoot>
  )
  await page.getByRole('button', { name: 'Move' }).click()
  await userEvent.keyboard('{ArrowDown}{Enter}')
  expect(onSelect.mock.calls).toEqual([['trash']])
})

test('a pane follows the pointer within its limits and is stored once', async () => {
  const onResize = vi.fn()
  root.render(
    <div style={{ display: 'flex', width: 1000 }}>
      <div id="pane" style={{ position: 'relative', width: 360, height: 300, flexShrink: 0 }}>
        <ResizeHandle pane="list" label="Resize" width={360} onResize={onResize} />
      </div>
      <div style={{ flexGrow: 1, minWidth: 540 }} />
    </div>
  )
  const handle = page.getByRole('separator', { name: 'Resize' })
  await expect.element(handle).toBeInTheDocument()
  const element = handle.element()
  const send = (type: string, clientX: number) =>
    element.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, pointerId: 1, button: 0, clientX }))
  element.setPointerCapture = () => {}

  send('pointerdown', 358)
  send('pointermove', 360)
  send('pointerup', 360)
  expect(onResize).not.toHaveBeenCalled()

  send('pointerdown', 358)
  send('pointermove', 400)
  expect(document.getElementById('pane')?.offsetWidth).toBe(402)
  send('pointermove', 900)
  send('pointerup', 900)
  expect(onResize.mock.calls).toEqual([['list', 460]])

  element.focus()
  await userEvent.keyboard('{Home}')
  expect(onResize.mock.lastCall).toEqual(['list', 280])
})

test('a menu leaves the keyboard to what was opened from it', async () => {
  const next = () => page.getByText('Next').element() as HTMLElement
  root.render(
    <MenuRoot>
      <MenuTrigger>
        <button type="button">Open</button>
      </MenuTrigger>
      <MenuContent>
        <MenuItem onSelect={() => requestAnimationFrame(() => next().focus())}>Reply</MenuItem>
      </MenuContent>
      <button type="button">Next</button>
    </MenuRoot>
  )
  await page.getByText('Open').click()
  await page.getByText('Reply').click()
  await expect.element(page.getByText('Reply')).not.toBeInTheDocument()
  // The menu gives the keyboard back after it has closed, and the item takes it in the next frame.
  await new Promise(requestAnimationFrame)
  await new Promise((resolve) => setTimeout(resolve))
  expect(document.activeElement).toBe(next())
})

test.each([
  ['goes back to its button', false, 'Open'],
  ['stays where the user has put it meanwhile', true, 'Next']
])('after a floating panel the keyboard %s', async (_, movesOn, place) => {
  const closed = Promise.withResolvers<Event>()
  root.render(
    <PopoverRoot>
      <PopoverTrigger>Open</PopoverTrigger>
      <PopoverContent onCloseAutoFocus={closed.resolve}>
        <PopoverClose>Done</PopoverClose>
      </PopoverContent>
      <button type="button">Next</button>
    </PopoverRoot>
  )
  await page.getByText('Open').click()
  await expect.element(page.getByText('Done')).toHaveFocus()
  const next = page.getByText('Next').element() as HTMLElement
  const done = page.getByText('Done').element() as HTMLElement
  flushSync(() => done.click())
  if (movesOn) next.focus()
  await closed.promise
  expect(document.activeElement?.textContent).toBe(place)
})

function Note() {
  const [text, setText] = useState('The draft')
  return <textarea ref={undoAtOnce} value={text} onChange={({ target }) => setText(target.value)} />
}

test('what was typed over a text is undone in one go', async () => {
  root.render(<Note />)
  const field = page.getByRole('textbox')
  await field.click()
  await userEvent.keyboard('{Control>}a{/Control}Mine{Control>}z{/Control}')
  await expect.element(field).toHaveValue('The draft')
})
