import { db } from '../../store/database.ts'
import { isActiveTodo, type Todo } from '../../store/todo.ts'

/** The user's to-dos: the soonest due first, those without a time last, and then the oldest first. */
export async function findTodos(includeDone: boolean): Promise<readonly Todo[]> {
  const due = ({ dueAt = Number.MAX_SAFE_INTEGER }: Todo) => dueAt
  return (await db.todos.toArray())
    .filter((todo) => isActiveTodo(todo) && (includeDone || !todo.done))
    .toSorted((a, b) => due(a) - due(b) || a.createdAt - b.createdAt)
}
