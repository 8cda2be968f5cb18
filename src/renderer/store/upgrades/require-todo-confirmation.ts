import type { Transaction } from 'dexie'
import type { Todo } from '../todo.ts'

/** A to-do that a summary suggested counts only once the user has accepted it; so do older untouched ones. */
export async function requireTodoConfirmation(transaction: Transaction): Promise<void> {
  const todos = transaction.table<Todo, string>('todos')
  const untouched = await todos
    .filter(
      ({ source, status, done, createdAt, updatedAt }) =>
        source === 'ai' && status === undefined && !done && updatedAt === createdAt
    )
    .toArray()
  await todos.bulkPut(untouched.map((todo) => ({ ...todo, status: 'suggested', suggestedDone: false })))
}
