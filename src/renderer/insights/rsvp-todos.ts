import { db } from '../store/database.ts'
import { isActiveTodo } from '../store/todo.ts'

const ABOUT_ANSWERING = /\b(?:accept|rsvp|respond|reply|confirm)\b/i

/** An answered invitation has probably done the to-dos that asked for an answer; the user has the last word. */
export async function suggestRsvpTodosDone(mailId: string): Promise<void> {
  await db.todos
    .where('mailId')
    .equals(mailId)
    .filter((todo) => isActiveTodo(todo) && !todo.done && ABOUT_ANSWERING.test(todo.title))
    .modify({ suggestedDone: true, updatedAt: Date.now() })
}
