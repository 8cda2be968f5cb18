import { format } from 'date-fns'
import type { Todo } from '../../store/todo.ts'
import { clockTime } from '../calendar-days.ts'
import { type Tint, tintStyle } from '../tints.ts'
import { type DatedTodo, isDateOnly } from '../todos/todo-rules.ts'
import { boxCard, boxTitle, chipCard } from './card-styles.ts'

const PRIORITY_TINTS: Readonly<Record<Todo['priority'], Tint>> = { high: 'orange', medium: 'blue', low: 'cyan' }

interface TodoCardProps {
  readonly todo: DatedTodo
  readonly compact: boolean
  readonly onEdit: (todo: Todo) => void
}

export function TodoCard({ todo, compact, onEdit }: TodoCardProps) {
  const { title, dueAt, done } = todo
  return (
    <button
      type="button"
      title={`${title} · ${format(dueAt, isDateOnly(todo) ? 'MMM d' : 'MMM d, HH:mm')}`}
      onClick={() => onEdit(todo)}
      style={tintStyle(tintOf(todo))}
      className={compact ? chipCard : `${boxCard} flex-col`}
    >
      <span
        className={`${compact ? 'truncate font-medium' : `${boxTitle} line-clamp-2 @max-[40px]:line-clamp-3`} ${done ? 'line-through' : ''}`}
      >
        {title}
      </span>
      {!compact && (
        <span className="@max-[40px]:hidden shrink-0 truncate tabular-nums">
          <span className="@max-[64px]:hidden">Due </span>
          {clockTime(dueAt)}
        </span>
      )}
    </button>
  )
}

function tintOf({ done, suggestedDone, priority }: Todo): Tint {
  if (done) return 'green'
  return suggestedDone ? 'purple' : PRIORITY_TINTS[priority]
}
