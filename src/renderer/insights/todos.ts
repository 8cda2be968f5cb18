import { useRef } from 'react'
import type { TodoPriority } from '../../shared/insight.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import { displayName } from '../kit/people.ts'
import { newId } from '../state/new-id.ts'
import { db } from '../store/database.ts'
import { isActiveTodo, type Todo } from '../store/todo.ts'
import { useLiveQuery } from '../store/use-live-query.ts'

/** What the user says about a to-do. */
export interface TodoInput {
  readonly title: string
  readonly dueAt?: number
  readonly priority: TodoPriority
}

export interface NewTodo extends Omit<TodoInput, 'priority'> {
  readonly priority?: TodoPriority
  readonly mail?: { readonly id: string; readonly accountId: string }
}

/** All that count: no suggestions, and none that were ignored. */
export function useTodos(): readonly Todo[] | undefined {
  return useLiveQuery('todos', async () => (await db.todos.toArray()).filter(isActiveTodo))
}

/** The to-dos that a mail shows: the next due first, those without a date last. */
export function useMailTodos(mailId: string): readonly Todo[] | undefined {
  return useLiveQuery(`todos ${mailId}`, async () => {
    const todos = await db.todos.where('mailId').equals(mailId).toArray()
    return todos
      .filter(({ status }) => status !== 'ignored')
      .sort((a, b) => (a.dueAt ?? Infinity) - (b.dueAt ?? Infinity) || a.createdAt - b.createdAt)
  })
}

/** Who sent the mails that to-dos come from, by mail id. Known names stay in sight while others are read. */
export function useTodoSources(todos: readonly Todo[] | undefined): ReadonlyMap<string, string> {
  const mailIds = [...new Set(todos?.map(({ mailId }) => mailId))].filter((id) => id !== undefined)
  const found = useLiveQuery(`senders ${mailIds.join('\0')}`, async () => {
    const rows = await db.messages.bulkGet(mailIds)
    return new Map(rows.filter((row) => row !== undefined).map(({ id, from }) => [id, displayName(from)]))
  })
  const names = useRef<ReadonlyMap<string, string>>(new Map())
  if (found) names.current = found
  return names.current
}

export async function addTodo({ mail, priority = 'medium', ...input }: NewTodo): Promise<Todo> {
  const now = Date.now()
  const todo: Todo = {
    id: newId('todo'),
    ...checked(input),
    ...(mail && { mailId: mail.id, accountId: mail.accountId }),
    priority,
    done: false,
    suggestedDone: false,
    createdAt: now,
    updatedAt: now,
    source: 'user'
  }
  await db.todos.add(todo)
  return todo
}

/** An input without a due time takes the to-do's away. */
export async function updateTodo(id: string, input: TodoInput): Promise<void> {
  const patch = { ...checked(input), priority: input.priority, updatedAt: Date.now() }
  await db.todos
    .where('id')
    .equals(id)
    .filter(isActiveTodo)
    .modify(({ dueAt: _dueAt, ...undated }, row) => {
      row.value = { ...undated, ...patch }
    })
}

export function setTodoDone(id: string, done: boolean): Promise<void> {
  return setTodosDone([id], done)
}

export function setTodosDone(ids: readonly string[], done: boolean): Promise<void> {
  return change(ids, isActiveTodo, { done, suggestedDone: false })
}

/** The program's guess: the user has the last word. */
export function suggestTodosDone(ids: readonly string[]): Promise<void> {
  return change(ids, (todo) => isActiveTodo(todo) && !todo.done, { suggestedDone: true })
}

/** Takes back the program's guess that the to-do is done. */
export function dismissSuggestion(id: string): Promise<void> {
  return change(id, () => true, { suggestedDone: false })
}

export function acceptTodo(id: string): Promise<void> {
  return change(id, isSuggested, { status: 'accepted' })
}

export function ignoreTodo(ids: string | readonly string[]): Promise<void> {
  return change(ids, isSuggested, IGNORED)
}

/** What came from the AI stays, unseen, or it would be suggested again. */
export async function deleteTodo(id: string): Promise<void> {
  await db.transaction('rw', db.todos, async () => {
    await change(id, isFromAi, IGNORED)
    await db.todos
      .where('id')
      .equals(id)
      .filter((todo) => !isFromAi(todo))
      .delete()
  })
}

/** Takes a deletion back. */
export async function restoreTodo(todo: Todo): Promise<void> {
  await db.todos.put(todo)
}

const IGNORED = { status: 'ignored', suggestedDone: false } as const

const isSuggested = ({ status }: Todo) => status === 'suggested'
const isFromAi = ({ source }: Todo) => source === 'ai'

function checked({ title, dueAt }: Omit<TodoInput, 'priority'>): Pick<Todo, 'title' | 'dueAt'> {
  if (title.trim() === '') throw new UserFacingError('A schedule needs a title.')
  if (dueAt !== undefined && !Number.isFinite(dueAt)) throw new UserFacingError('Choose a valid due date.')
  return { title: title.trim(), ...(dueAt !== undefined && { dueAt }) }
}

async function change(
  ids: string | readonly string[],
  applies: (todo: Todo) => boolean,
  patch: Partial<Todo>
): Promise<void> {
  await db.todos
    .where('id')
    .anyOf([ids].flat())
    .filter(applies)
    .modify({ ...patch, updatedAt: Date.now() })
}
