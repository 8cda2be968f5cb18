/*
 * Runs the editor in a real browser, so that the form's own validation and the database take part.
 * One test covers the earliest date allowed, the other the way from a to-do to its mail.
 */
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useUi } from '../../state/ui.ts'
import { db } from '../../store/database.ts'
import type { Todo } from '../../store/todo.ts'
import { TodoEditor } from './todo-editor.tsx'

test('a year of two digits is not taken for one of antiquity', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => root.unmount())
  const close = vi.fn()
  root.render(<TodoEditor draft={{}} onClose={close} />)
  await page.getByLabelText('Schedule', { exact: true }).fill('Pay the rent')
  // This is a complete date for the input, but it lies before the min of 1970, so the browser
  // blocks the submit.
  await page.getByLabelText('Due date').fill('0027-01-31')
  await userEvent.keyboard('{Enter}')
  await page.getByLabelText('Due date').fill('2027-01-31')
  expect(close).not.toHaveBeenCalled()
  await userEvent.keyboard('{Enter}')
  // A to-do without a date would count as time 0, which can't pass for 2027. The list of one also
  // shows that the first Enter saved nothing.
  await expect
    .poll(async () => (await db.todos.toArray()).map(({ dueAt = 0 }) => new Date(dueAt).getFullYear()))
    .toEqual([2027])
})

test('who opens a mail that another program has put elsewhere is told, and sees it once it comes', async () => {
  const todo: Todo = {
    ...{ id: 't', title: 'Sign', priority: 'low', source: 'ai', mailId: 'a:INBOX:1:1' },
    ...{ done: false, suggestedDone: false, createdAt: 0, updatedAt: 0 }
  }
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => root.unmount())
  root.render(<TodoEditor draft={{ todo }} onClose={() => {}} />)
  await page.getByRole('button', { name: 'Open source email' }).click()
  await expect.poll(() => useUi.getState().toasts[0]?.message).toBe('This email isn’t on this device.')
  // The mail is selected even though it is missing, so the reader can show it when it arrives.
  expect(useUi.getState().selectedMailId).toBe('a:INBOX:1:1')
})
