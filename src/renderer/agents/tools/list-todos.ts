import type { AgentToolAnswer, AgentToolRequest } from '../../../bridge/agents.ts'
import { formatAddress } from '../../kit/people.ts'
import { findTodos } from '../../mailbox/lookup/find-todos.ts'
import { withoutStoredCode } from '../../mailbox/lookup/hide-code.ts'
import { subjectOf, todosLabel } from '../../mailbox/lookup/lookup-words.ts'
import { awaitFolderRoles, isSpamOrTrash } from '../../mailbox/lookup/spam-or-trash.ts'
import { db } from '../../store/database.ts'
import type { MessageRow } from '../../store/message-row.ts'
import type { Todo } from '../../store/todo.ts'
import { iso, todoOf } from './result-parts.ts'

const MAX_AGENT_TODOS = 100

export async function todosTool(args: AgentToolRequest['arguments']): Promise<AgentToolAnswer> {
  const includeDone = args.include_done === true
  await awaitFolderRoles()
  const all = await findTodos(includeDone)
  const kept = all.slice(0, MAX_AGENT_TODOS)
  // bulkGet keeps the order of its keys and gives undefined for one it doesn't find, so
  // rows[index] belongs to kept[index]. The default keeps the place of a to-do without a mail, as
  // undefined is no valid key.
  const rows = await db.messages.bulkGet(kept.map(({ mailId = '' }) => mailId))
  const result = {
    total: all.length,
    ...(all.length > kept.length && { note: `These are the ${kept.length} due soonest of ${all.length}.` }),
    todos: await Promise.all(kept.map((todo, index) => todoWithMail(todo, rows[index])))
  }
  return { ok: true, label: todosLabel(includeDone), result }
}

async function todoWithMail(todo: Todo, row: MessageRow | undefined): Promise<object> {
  if (!row) return todoOf(todo)
  const mail = { subject: subjectOf(row), from: formatAddress(row.from), date: iso(row.date) }
  // A mail in Spam or Trash lends neither its id nor its subject, but its code is still taken out
  // of the to-do's title.
  return withoutStoredCode({ ...todoOf(todo), ...(!isSpamOrTrash(row) && { mailId: row.id, mail }) }, row)
}
