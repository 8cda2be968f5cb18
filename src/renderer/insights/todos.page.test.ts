import { beforeEach, expect, test } from 'vitest'
import { db } from '../store/database.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { addTodo, setTodosDone, updateTodo } from './todos.ts'

beforeEach(clearDatabase)

test('an edit without a date takes the date away, and one that is refused changes nothing', async () => {
  const todo = await addTodo({ title: ' Call ', dueAt: 5, mail: { id: 'mail', accountId: 'account' } })
  expect(todo).toMatchObject({ title: 'Call', priority: 'medium', mailId: 'mail', source: 'user' })
  await expect(updateTodo(todo.id, { title: ' ', priority: 'low' })).rejects.toThrow('A schedule needs a title.')
  await expect(updateTodo(todo.id, { title: 'x', dueAt: Number.NaN, priority: 'low' })).rejects.toThrow(
    'valid due date'
  )
  expect(await db.todos.toArray()).toEqual([todo])

  await updateTodo(todo.id, { title: 'Write', priority: 'high' })
  const edited = await db.todos.get(todo.id)
  expect(edited).toMatchObject({ title: 'Write', priority: 'high', mailId: 'mail' })
  expect(edited).not.toHaveProperty('dueAt')
})

test('a suggestion that was not accepted is neither edited nor marked done', async () => {
  const own = await addTodo({ title: 'Own' })
  const suggested = { ...own, id: 'suggested', source: 'ai', status: 'suggested' } as const
  await db.todos.add(suggested)
  await updateTodo(suggested.id, { title: 'Changed', priority: 'low' })
  await setTodosDone([own.id, suggested.id, 'missing'], true)
  expect(await db.todos.bulkGet([own.id, suggested.id])).toEqual([expect.objectContaining({ done: true }), suggested])
})
