import { beforeEach, expect, test } from 'vitest'
import type { CalendarInvite } from '../../shared/mail-message.ts'
import { db } from '../store/database.ts'
import { putMessages } from '../store/messages.ts'
import { clearDatabase } from '../testing/clear-database.ts'
import { makeMessage } from '../testing/make-message.ts'
import { suggestOutdatedTodosDone } from './meeting-todos.ts'
import { addTodo, deleteTodo, restoreTodo, setTodosDone, updateTodo } from './todos.ts'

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

test('a deletion can be taken back, of the AI’s to-dos, too', async () => {
  const own = await addTodo({ title: 'Own' })
  const accepted = { ...own, id: 'accepted', source: 'ai', status: 'accepted' } as const
  await db.todos.add(accepted)
  for (const todo of [own, accepted]) {
    await deleteTodo(todo.id)
    expect((await db.todos.get(todo.id))?.status).not.toBe('accepted')
    await restoreTodo(todo)
    expect(await db.todos.get(todo.id)).toEqual(todo)
  }
})

test('a meeting that was moved has probably done the to-do for its old time, a reminder hasn’t', async () => {
  const invitation = (uid: number, start: number) => {
    const calendar = { uid: 'review', start, method: 'REQUEST', sequence: 0 } as CalendarInvite
    return makeMessage({ uid, date: uid, calendar })
  }
  const first = invitation(1, 100)
  await putMessages(db, [first])
  const { id } = await addTodo({ title: 'Review', mail: first })
  const isSuggestedDone = async () => (await db.todos.get(id))?.suggestedDone
  await suggestOutdatedTodosDone(invitation(2, 100))
  expect(await isSuggestedDone()).toBe(false)
  await suggestOutdatedTodosDone(invitation(3, 200))
  expect(await isSuggestedDone()).toBe(true)
})
