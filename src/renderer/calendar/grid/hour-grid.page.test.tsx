/*
 * Renders `HourGrid` in a real browser page and checks what is scrolled into view as the pane
 * narrows, the date changes and a search is typed. One root is rendered again and again, so the
 * grid stays mounted and has to react to changed props.
 */
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import '../../kit/theme.css'
import { calendarDays } from '../calendar-days.ts'
import type { DatedTodo } from '../todos/todo-rules.ts'
import { dayContents } from './day-layout.ts'
import { HourGrid } from './hour-grid.tsx'

const FRIDAY = new Date(2026, 7, 21).getTime()

/**
 * The title doubles as the id, so titles within one list must differ.
 */
const dueAt = (title: string, hour: number, date = FRIDAY): DatedTodo => ({
  ...{ id: title, title, priority: 'low', source: 'user', done: false, suggestedDone: false },
  ...{ createdAt: 0, updatedAt: 0, dueAt: new Date(date).setHours(hour) }
})

test('a narrow week shows the chosen day, and what a search has found', async () => {
  const pane = document.body.appendChild(document.createElement('div'))
  pane.style.cssText = 'display: flex; width: 800px; height: 400px'
  const root = createRoot(pane)
  onTestFinished(() => root.unmount())
  const ignore = () => {}
  const show = (date: number, query = '', todos: readonly DatedTodo[] = []) => {
    const days = calendarDays(date, 'week').map((day) => dayContents(day, todos, []))
    root.render(<HourGrid {...{ days, date, query, now: 0 }} onOpenDay={ignore} onCreate={ignore} onEdit={ignore} />)
  }
  const wholeInView = (name: RegExp) =>
    expect.element(page.getByRole('button', { name }).first()).toBeInViewport({ ratio: 0.9 })

  show(FRIDAY)
  await wholeInView(/^Open August 21/)
  // Below the week's minimum width of 720px, so the columns no longer fit and the grid has to
  // scroll sideways.
  pane.style.width = '300px'
  await wholeInView(/^Open August 21/)
  show(new Date(2026, 7, 16).getTime())
  await wholeInView(/^Open August 16/)

  show(FRIDAY, 'par', [dueAt('Parents’ evening', 19)])
  await wholeInView(/^Parents’ evening/)
  // Both titles match "pa", and Paint comes earlier in the week, yet the match on the chosen
  // Friday is the one expected in view.
  show(FRIDAY, 'pa', [dueAt('Paint', 3, new Date(2026, 7, 18).getTime()), dueAt('Parents’ evening', 19)])
  await wholeInView(/^Parents’ evening/)
})
