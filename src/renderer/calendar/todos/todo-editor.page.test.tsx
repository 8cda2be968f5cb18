import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { useUi } from '../../state/ui.ts'
import type { Todo } from '../../store/todo.ts'
import { TodoEditor } from './todo-editor.tsx'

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
  expect(useUi.getState().selectedMailId).toBe('a:INBOX:1:1')
})
