import { format } from 'date-fns'
import type { Todo } from '../../store/todo.ts'
import { clockTime } from '../calendar-days.ts'
import { tintStyle, todoTint } from '../tints.ts'
import { type DatedTodo, isDateOnly } from '../todos/todo-rules.ts'
import { boxCard, boxTitle, chipCard } from './card-styles.ts'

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
      style={tintStyle(todoTint(todo))}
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
