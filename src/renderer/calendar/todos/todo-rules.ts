/*
 * Decides where a to-do stands in time: whether it matches a filter and which section of the table
 * it falls under. Lateness is measured in two ways. isPastDue compares with the exact moment,
 * while the sections are cut at the starts of local days, so at 10:00 a to-do due at 09:00 is
 * overdue but still listed under Today.
 */
import { format, isSameDay, isSameYear } from 'date-fns'
import { addLocalDays } from '../../../shared/calendar/calendar-dates.ts'
import type { Todo } from '../../store/todo.ts'
import { minutesOfDay } from '../calendar-days.ts'

const NEXT_DAYS = 7

export type DatedTodo = Todo & { readonly dueAt: number }

export type TodoFilter = 'all' | 'today' | 'overdue' | 'unscheduled' | 'suggested'

export interface TodoSection {
  readonly key: string
  readonly title: string
  readonly todos: readonly Todo[]
}

export function isDated(todo: Todo): todo is DatedTodo {
  return todo.dueAt !== undefined
}

/** Due on a day, at no particular time. */
export function isDateOnly({ dueAt }: Pick<Todo, 'dueAt'>): boolean {
  return dueAt !== undefined && minutesOfDay(dueAt) === 0
}

/**
 * An all-day to-do is stored as midnight, so it counts as past due from the first moments of its
 * own day. A done one never does.
 */
export function isPastDue({ done, dueAt }: Todo, now: number): boolean {
  return !done && dueAt !== undefined && dueAt < now
}

export function matchesTodoFilter(todo: Todo, filter: TodoFilter, now: number): boolean {
  switch (filter) {
    case 'all':
      return true
    case 'today':
      return isDated(todo) && isSameDay(todo.dueAt, now)
    case 'overdue':
      return isPastDue(todo, now)
    case 'unscheduled':
      return !isDated(todo)
    case 'suggested':
      return todo.suggestedDone && !todo.done
  }
}

/** The open to-dos by when they are due, the next first; those without a date follow, the newest first. */
export function groupOpenTodos(todos: readonly Todo[], now: number): TodoSection[] {
  const open = todos.filter(({ done }) => !done)
  const sections = new Map<string, TodoSection & { readonly todos: Todo[] }>()
  // Sorting comes before grouping because a Map keeps the order in which keys were added: the
  // sections then come out by date, as do the to-dos in them. The filter has made a new array, so
  // the sort leaves the caller's alone.
  for (const todo of open.filter(isDated).sort((a, b) => a.dueAt - b.dueAt)) {
    const { key, title } = sectionOf(todo.dueAt, now)
    if (!sections.has(key)) sections.set(key, { key, title, todos: [] })
    sections.get(key)?.todos.push(todo)
  }
  const undated = open.filter((todo) => !isDated(todo)).sort((a, b) => b.createdAt - a.createdAt)
  const unscheduled = undated.length > 0 ? [{ key: 'to-schedule', title: 'To Schedule', todos: undated }] : []
  return [...sections.values(), ...unscheduled]
}

/**
 * The limits rise and the first that fits wins. Each is exclusive and today is day 0, hence
 * NEXT_DAYS + 1: on 12 March the next days end just before 20 March begins.
 */
function sectionOf(dueAt: number, now: number): Omit<TodoSection, 'todos'> {
  if (dueAt < addLocalDays(now, 0)) return { key: 'past-due', title: 'Past Due' }
  if (dueAt < addLocalDays(now, 1)) return { key: 'today', title: 'Today' }
  if (dueAt < addLocalDays(now, NEXT_DAYS + 1)) return { key: 'next-days', title: `Next ${NEXT_DAYS} Days` }
  // The key always holds the year, which keeps March 2025 and March 2026 apart. The title names it
  // only when it isn't the current one.
  return {
    key: `month:${format(dueAt, 'yyyy-MM')}`,
    title: format(dueAt, isSameYear(dueAt, now) ? 'MMMM' : 'MMMM yyyy')
  }
}
