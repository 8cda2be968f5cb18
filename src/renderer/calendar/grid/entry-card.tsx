import type { Todo } from '../../store/todo.ts'
import type { DayEntry } from './day-layout.ts'
import { CalendarEventCard } from './event-card.tsx'
import { TodoCard } from './todo-card.tsx'

interface EntryCardProps {
  readonly entry: DayEntry
  /** The length of its box among the hours; without one it is a chip. */
  readonly minutes?: number
  readonly onEdit: (todo: Todo) => void
}

export function EntryCard({ entry, minutes, onEdit }: EntryCardProps) {
  return entry.kind === 'event' ? (
    <CalendarEventCard occurrence={entry.occurrence} continued={entry.continued} minutes={minutes} />
  ) : (
    <TodoCard todo={entry.todo} compact={minutes === undefined} onEdit={onEdit} />
  )
}
