import type { SuggestedTodo } from '../../shared/insight.ts'
import { squashWhitespace } from '../../shared/text.ts'
import { newId } from '../state/new-id.ts'
import type { PelliwickDB } from './database.ts'
import type { MessageRow } from './message-row.ts'
import type { Todo } from './todo.ts'

/**
 * Stores what a digest suggests. A mail has one AI to-do at most, and one that the user has accepted, changed or
 * ignored keeps that place for good; `replace` takes back a suggestion that they haven't touched.
 */
export async function saveDigestTodos(
  database: PelliwickDB,
  { id: mailId, accountId }: Pick<MessageRow, 'id' | 'accountId'>,
  proposed: readonly SuggestedTodo[],
  { replace = false, now = Date.now() } = {}
): Promise<void> {
  if (proposed.length === 0 && !replace) return
  await database.transaction('rw', database.todos, async () => {
    const stored = await database.todos.where('mailId').equals(mailId).toArray()
    const takenBack = replace ? stored.filter(isUntouchedAiTodo) : []
    await database.todos.bulkDelete(takenBack.map(({ id }) => id))

    const left = stored.filter((todo) => !takenBack.includes(todo))
    const known = new Set(['', ...left.map(titleKey)])
    const fresh = proposed.find((todo) => !known.has(titleKey(todo)))
    if (!fresh || left.some(({ source }) => source === 'ai')) return
    await database.todos.add({
      id: newId('todo'),
      title: fresh.title.trim(),
      mailId,
      accountId,
      ...(fresh.dueAt !== null && { dueAt: fresh.dueAt }),
      priority: fresh.priority,
      done: false,
      suggestedDone: false,
      createdAt: now,
      updatedAt: now,
      source: 'ai',
      status: 'suggested'
    })
  })
}

/** Those of earlier versions have no status. */
function isUntouchedAiTodo({ source, done, status, createdAt, updatedAt }: Todo): boolean {
  return source === 'ai' && !done && (status === undefined ? updatedAt === createdAt : status === 'suggested')
}

function titleKey({ title }: { readonly title: string }): string {
  return squashWhitespace(title).toLowerCase()
}
