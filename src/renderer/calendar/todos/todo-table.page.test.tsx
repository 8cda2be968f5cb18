/*
 * Mounts the table with a thousand rows in a small scrolling pane and checks which of them are
 * drawn, first at the top and then after a jump to the end.
 */
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import '../../kit/theme.css'
import type { Todo } from '../../store/todo.ts'
import { TodoTable } from './todo-table.tsx'

const todos = Array.from(
  { length: 1000 },
  (_, number): Todo => ({
    ...{ id: `t${number}`, title: `Task ${number}`, priority: 'low', source: 'user' },
    ...{ done: false, suggestedDone: false, createdAt: 0, updatedAt: 0 }
  })
)

test('of a thousand rows those are drawn that come near the view, before they are in it', async () => {
  const pane = document.body.appendChild(document.createElement('div'))
  pane.style.cssText = 'height: 400px; overflow-y: auto'
  const root = createRoot(pane)
  onTestFinished(() => root.unmount())
  const ignore = () => {}
  root.render(
    <TodoTable
      sections={[{ key: 'to-schedule', title: 'To Schedule', todos }]}
      {...{ sources: new Map(), selectedMailId: null, now: 0, loading: false, filtered: false }}
      onOpen={ignore}
      onEdit={ignore}
    />
  )
  const isDrawn = (number: number) => pane.querySelector(`[aria-label="Edit Task ${number}"]`) !== null
  await expect.poll(() => isDrawn(0)).toBe(true)

  pane.scrollTop = pane.scrollHeight
  // The pane holds far fewer than fifteen rows, so 985 still lies above the view and must have
  // been drawn ahead of need. Row 500 was jumped over and stays undrawn.
  await expect.poll(() => [999, 985, 500].map(isDrawn)).toEqual([true, true, false])
})
