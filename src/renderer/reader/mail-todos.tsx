import { Clock, Flag, ListTodo, Plus } from 'lucide-react'
import { useState } from 'react'
import { acceptTodo, ignoreTodo } from '../insights/todos.ts'
import { formatDue } from '../kit/formats.ts'
import { pillPrimary, pillTinted } from '../kit/styles.ts'
import { useUi } from '../state/ui.ts'
import type { Todo } from '../store/todo.ts'
import { cardClass } from './card-class.ts'
import { SuggestedDoneBar, TodoCheckbox, TodoMenu } from './todo-controls.tsx'

/** What there is to do about a mail. */
export function MailTodos({ todos }: { readonly todos: readonly Todo[] }) {
  const shown = todos.filter(({ status }) => status !== 'ignored')
  if (shown.length === 0) return null
  return (
    <section aria-label="Schedules" className={`${cardClass} divide-y-[0.5px] divide-line py-0`}>
      {shown.map((todo) =>
        todo.status === 'suggested' ? (
          <TodoSuggestion key={todo.id} todo={todo} />
        ) : (
          <TodoLine key={todo.id} todo={todo} />
        )
      )}
    </section>
  )
}

function TodoSuggestion({ todo }: { readonly todo: Todo }) {
  const [busy, setBusy] = useState(false)
  const choose = async (save: (id: string) => Promise<void>) => {
    setBusy(true)
    try {
      await save(todo.id)
    } catch (error) {
      console.error('[reader]', error)
      useUi.getState().pushToast({ message: 'Could not save your choice. Please try again.', tone: 'error' })
    } finally {
      setBusy(false)
    }
  }
  return (
    <div className="flex flex-col gap-2 py-4">
      <p className="flex items-center gap-1.5 font-semibold text-muted text-xs">
        <ListTodo aria-hidden size={15} />
        Suggested schedule
      </p>
      <TodoTitle todo={todo} />
      <DueTime todo={todo} />
      <div className="mt-1 flex items-center gap-2">
        <button type="button" disabled={busy} className={pillPrimary} onClick={() => void choose(acceptTodo)}>
          <Plus aria-hidden size={16} />
          Add to schedule
        </button>
        <button type="button" disabled={busy} className={pillTinted} onClick={() => void choose(ignoreTodo)}>
          Ignore
        </button>
      </div>
    </div>
  )
}

function TodoLine({ todo }: { readonly todo: Todo }) {
  return (
    <div className="flex items-start gap-3 py-3">
      <TodoCheckbox todo={todo} size="mt-px size-[22px]" />
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <TodoTitle todo={todo} />
        <DueTime todo={todo} />
        <SuggestedDoneBar todo={todo} />
      </div>
      <TodoMenu todo={todo} />
    </div>
  )
}

function TodoTitle({ todo: { title, priority, done } }: { readonly todo: Todo }) {
  return (
    <p dir="auto" className={`wrap-anywhere select-text font-medium ${done ? 'text-muted line-through' : ''}`}>
      {priority === 'high' && !done && (
        <Flag
          role="img"
          aria-label="High priority"
          size={14}
          className="me-1.5 inline text-danger"
          fill="currentColor"
        />
      )}
      {title}
    </p>
  )
}

function DueTime({ todo: { dueAt } }: { readonly todo: Todo }) {
  if (dueAt === undefined) return null
  return (
    <p className="flex items-center gap-1.5 text-muted text-sm">
      <Clock aria-hidden size={14} />
      {formatDue(dueAt)}
    </p>
  )
}
