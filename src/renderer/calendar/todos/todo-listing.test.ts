/*
 * Runs listTodos over one fixed set of to-dos, for several pairs of list and filter and for a
 * search. The sections are flattened to one string per case, so their order and the order of the
 * to-dos in them are checked along with the titles.
 */
import { expect, test } from 'vitest'
import type { Todo } from '../../store/todo.ts'
import { listTodos, type TodoChoice } from './todo-listing.ts'

/**
 * Written without a time zone, so it is read as local time, as the due dates below are. The cases
 * therefore hold wherever they run.
 */
const NOW = new Date('2025-03-12T10:00').getTime()

const todo = (title: string, due?: string, more: Partial<Todo> = {}): Todo => ({
  id: title,
  title,
  ...(due && { dueAt: new Date(due).getTime() }),
  priority: 'medium',
  done: false,
  suggestedDone: false,
  createdAt: 1,
  updatedAt: 1,
  source: 'user',
  ...more
})

/**
 * 'day 7' is due in the last minute of the seventh day after NOW and 'day 8' one minute later, so
 * the two fix the edge between the next days and the months.
 */
const TODOS = [
  todo('far', '2026-03-01T09:00'),
  todo('day 8', '2025-03-20T00:00', { mailId: 'mail' }),
  todo('day 7', '2025-03-19T23:59', { suggestedDone: true }),
  todo('all day', '2025-03-12T00:00'),
  todo('late', '2025-03-11T23:59'),
  todo('old'),
  todo('new', undefined, { createdAt: 2 }),
  todo('done first', '2025-03-01T09:00', { done: true }),
  todo('done last', undefined, { done: true, updatedAt: 2 })
]

test.each<[TodoChoice['list'], TodoChoice['filter'], string, string]>([
  [
    'active',
    'all',
    '',
    'Past Due: late; Today: all day; Next 7 Days: day 7; March: day 8; March 2026: far; To Schedule: new,old'
  ],
  ['active', 'overdue', '', 'Past Due: late; Today: all day'],
  ['active', 'today', '', 'Today: all day'],
  ['active', 'suggested', '', 'Next 7 Days: day 7'],
  ['active', 'all', 'raman', 'March: day 8'],
  ['done', 'all', '', 'Completed: done last,done first'],
  ['done', 'overdue', '', '']
])('the list "%s" with the filter "%s" and the search "%s"', (list, filter, query, expected) => {
  const sections = listTodos(TODOS, { list, filter }, query, new Map([['mail', 'Priya Rámán']]), NOW)
  expect(sections.map(({ title, todos }) => `${title}: ${todos.map(({ id }) => id)}`).join('; ')).toBe(expected)
})
