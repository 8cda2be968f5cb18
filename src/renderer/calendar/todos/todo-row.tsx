import { format } from 'date-fns'
import { Flag, Mail, Pencil } from 'lucide-react'
import { memo } from 'react'
import { IconButton } from '../../kit/icon-button.tsx'
import { FOCUS_RING } from '../../kit/styles.ts'
import { SuggestedDoneBar, TodoCheckbox, TodoMenu } from '../../reader/todo-controls.tsx'
import type { Todo } from '../../store/todo.ts'
import { clockTime } from '../calendar-days.ts'
import { capitalized } from '../capitalized.ts'
import { tintStyle } from '../tints.ts'
import { isDateOnly } from './todo-rules.ts'

/**
 * The const assertions here and below keep each tint a literal type, where a plain object would
 * widen it to string.
 */
const COMPLETED = { label: 'Completed', tint: 'green' } as const
const OVERDUE = { label: 'Overdue', tint: 'orange' } as const
const ACTIVE = { label: 'Active', tint: 'blue' } as const

interface TodoRowProps {
  /**
   * Compared by identity in the memo, so a changed to-do has to arrive as a new object for the row
   * to show it.
   */
  readonly todo: Todo
  /** Who sent its mail. */
  readonly source: string | undefined
  /**
   * Passed as a result and not as the current time. The time moves on for the whole table, but
   * this flag changes only for the row that has just become late, so the memo can skip the others.
   */
  readonly pastDue: boolean
  /**
   * Sets aria-current on the row. When it is false the attribute is left out altogether.
   */
  readonly selected: boolean
  /**
   * Called only for a to-do that came from a mail.
   */
  readonly onOpen: (mailId: string) => void
  readonly onEdit: (todo: Todo) => void
}

/**
 * The buttons in the last cell are made transparent and not removed, so they can still be reached
 * with the keyboard, and focus within the row reveals them. They also stay visible while something
 * in that cell is marked as open; otherwise they would fade once the pointer left the row for the
 * menu.
 */
export const TodoRow = memo(function TodoRow({ todo, source, pastDue, selected, onOpen, onEdit }: TodoRowProps) {
  const { title, done, dueAt, priority, mailId } = todo
  // Being done is asked first, so a completed to-do reads 'Completed' however long ago it was due.
  const status = done ? COMPLETED : pastDue ? OVERDUE : ACTIVE
  // A to-do without a mail has nothing to open, so its title leads to editing. The button in the
  // source cell exists only when there is a mail, so there it opens the mail every time.
  const open = () => (mailId === undefined ? onEdit(todo) : onOpen(mailId))
  return (
    <tr
      aria-current={selected || undefined}
      className={`group border-line border-t-[0.5px] *:px-3 *:py-2 ${selected ? 'bg-accent-soft' : 'hover:bg-fill'}`}
    >
      <td>
        <span
          style={tintStyle(status.tint)}
          className="rounded-full bg-tint-soft px-2.5 py-1 font-medium text-tint-ink text-xs"
        >
          {status.label}
        </span>
      </td>
      <td>
        <div className="flex min-h-9 items-center gap-3">
          <TodoCheckbox todo={todo} size="size-5" />
          <div className="flex min-w-0 flex-col items-start gap-1">
            <button
              type="button"
              onClick={open}
              className={`wrap-anywhere rounded-sm text-left font-medium ${FOCUS_RING} ${done ? 'text-muted line-through' : ''}`}
            >
              <span className="line-clamp-2">{title}</span>
            </button>
            <SuggestedDoneBar todo={todo} />
          </div>
        </div>
      </td>
      <td className={pastDue ? 'text-warning' : 'text-muted'}>
        {dueAt === undefined ? (
          'Not scheduled'
        ) : (
          <>
            <div className={pastDue ? '' : 'text-ink'}>{format(dueAt, 'MMM d, yyyy')}</div>
            <div className="text-xs tabular-nums">{isDateOnly(todo) ? 'All day' : clockTime(dueAt)}</div>
          </>
        )}
      </td>
      <td className={priority === 'high' ? 'text-warning' : 'text-muted'}>
        <div className="flex items-center gap-1.5">
          <Flag aria-hidden size={13} className={`shrink-0 ${priority === 'high' ? 'fill-current' : ''}`} />
          {capitalized(priority)}
        </div>
      </td>
      <td className="text-muted">
        {mailId === undefined ? (
          'Personal schedule'
        ) : (
          <button
            type="button"
            onClick={open}
            className={`flex max-w-full items-center gap-1.5 rounded-sm hover:text-ink ${FOCUS_RING}`}
          >
            <Mail aria-hidden size={14} className="shrink-0" />
            <span className="truncate">{source ?? 'Email'}</span>
          </button>
        )}
      </td>
      <td className="px-2!">
        <div className="flex opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 has-data-[state=open]:opacity-100">
          <IconButton label={`Edit ${title}`} size="sm" onClick={() => onEdit(todo)}>
            <Pencil size={15} />
          </IconButton>
          <TodoMenu todo={todo} />
        </div>
      </td>
    </tr>
  )
})
