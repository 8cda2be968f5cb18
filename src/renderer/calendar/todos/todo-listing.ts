import { plainLetters } from '../../mailbox/lookup/plain-letters.ts'
import type { Todo } from '../../store/todo.ts'
import { groupOpenTodos, matchesTodoFilter, type TodoFilter, type TodoSection } from './todo-rules.ts'

export const TODO_LISTS = ['active', 'done'] as const
export type TodoList = (typeof TODO_LISTS)[number]

export const DONE_SECTION = 'done'

/** Which to-dos the user wants to see. */
export interface TodoChoice {
  readonly list: TodoList
  readonly filter: TodoFilter
}

/** The sections of the table. `query`, in plain letters, is looked for in titles and in the senders of their mails. */
export function listTodos(
  todos: readonly Todo[],
  { list, filter }: TodoChoice,
  query: string,
  sources: ReadonlyMap<string, string>,
  now: number
): TodoSection[] {
  const isFound = ({ title, mailId = '' }: Todo) =>
    plainLetters(`${title} ${sources.get(mailId) ?? ''}`).includes(query)
  const shown = todos.filter((todo) => matchesTodoFilter(todo, filter, now) && isFound(todo))
  if (list === 'active') return groupOpenTodos(shown, now)
  const done = shown.filter(({ done }) => done).sort((a, b) => b.updatedAt - a.updatedAt)
  return done.length > 0 ? [{ key: DONE_SECTION, title: 'Completed', todos: done }] : []
}
