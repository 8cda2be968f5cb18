import type { Todo } from '../../store/todo.ts'
import type { DayContents } from './day-layout.ts'

/** What the grid of hours and that of a month are given. */
export interface GridProps {
  readonly days: readonly DayContents[]
  /** The date that the view is built around. */
  readonly date: number
  /** What is searched for, if anything. */
  readonly query: string
  readonly now: number
  readonly onOpenDay: (day: number) => void
  readonly onCreate: (dateTime: number) => void
  readonly onEdit: (todo: Todo) => void
}
