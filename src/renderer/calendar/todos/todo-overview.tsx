/*
 * Renders a side panel that counts the to-dos under each filter and lets the user pick one. The
 * counts come from the full set through matchesTodoFilter, which the listing uses too, so a row's
 * number agrees with the table as long as nothing is searched for. No choice is kept here: a press
 * hands a new one to onChoose, and the choice that comes back as a prop marks the pressed row.
 */
import { CalendarClock, CircleAlert, CircleCheck, ListTodo, type LucideIcon, Sparkles, Sun } from 'lucide-react'
import { memo } from 'react'
import { Badge } from '../../kit/badge.tsx'
import { INNER_FOCUS_RING } from '../../kit/styles.ts'
import type { Todo } from '../../store/todo.ts'
import { type Tint, tintStyle } from '../tints.ts'
import type { TodoChoice } from './todo-listing.ts'
import { matchesTodoFilter, type TodoFilter } from './todo-rules.ts'

interface RowLook {
  /**
   * Stands right after the count, as in '3 due today', hence the lower case.
   */
  readonly label: string
  /** For one, where it differs. */
  readonly one?: string
  readonly caption: string
  readonly icon: LucideIcon
  readonly tint: Tint
}

/**
 * Shown in this order. The filters overlap, so their counts need not add up to that of 'all': at
 * 10:00 a to-do due at 09:00 the same day counts as due today and as overdue.
 */
const FILTER_ROWS: readonly (RowLook & { readonly filter: TodoFilter })[] = [
  {
    filter: 'all',
    label: 'open schedules',
    one: 'open schedule',
    caption: 'A clear view of what’s next',
    icon: ListTodo,
    tint: 'blue'
  },
  { filter: 'today', label: 'due today', caption: 'Your focus for the day', icon: Sun, tint: 'cyan' },
  { filter: 'overdue', label: 'overdue', caption: 'Ready for a little attention', icon: CircleAlert, tint: 'orange' },
  { filter: 'unscheduled', label: 'to schedule', caption: 'Find a time that works', icon: CalendarClock, tint: 'teal' },
  {
    filter: 'suggested',
    label: 'suggested done',
    caption: 'Review your AI suggestions',
    icon: Sparkles,
    tint: 'purple'
  }
]

/**
 * Kept apart from the rows above because it picks the other list and not a filter. Pressing it
 * resets the filter to 'all'.
 */
const DONE_ROW: RowLook = { label: 'completed', caption: 'Good work adds up', icon: CircleCheck, tint: 'green' }

interface TodoOverviewProps {
  /** All of them, whatever is searched for. */
  readonly todos: readonly Todo[]
  /**
   * The counts for today and overdue are as fresh as this value. No clock is read here, so they
   * move on only when the parent passes a later time.
   */
  readonly now: number
  readonly choice: TodoChoice
  /**
   * Has to keep its identity between renders, or the memo around the panel skips nothing.
   */
  readonly onChoose: (choice: TodoChoice) => void
}

export const TodoOverview = memo(function TodoOverview({ todos, now, choice, onChoose }: TodoOverviewProps) {
  // Done to-dos are taken out before the filters run, because matchesTodoFilter lets them through
  // for 'all', 'today' and 'unscheduled'.
  const open = todos.filter(({ done }) => !done)
  const completed = todos.length - open.length
  // Without the check for an empty list, 0 / 0 would show as NaN%. Otherwise it is rounded to a
  // whole percent: 1 of 3 gives 33, 2 of 3 gives 67. The figure, the bar's width and the value for
  // screen readers share it.
  const percent = todos.length === 0 ? 0 : Math.round((completed / todos.length) * 100)
  return (
    <aside
      aria-label="Schedule overview"
      className="@min-[1001px]:flex hidden w-[264px] shrink-0 flex-col overflow-y-auto border-line border-l-[0.5px] p-3"
    >
      <div className="flex items-center justify-between px-2 pt-1 pb-2">
        <h2 className="font-semibold">Schedule overview</h2>
        <Badge tone="success">Live</Badge>
      </div>
      {FILTER_ROWS.map(({ filter, ...look }) => (
        <OverviewRow
          key={filter}
          {...look}
          count={open.filter((todo) => matchesTodoFilter(todo, filter, now)).length}
          pressed={choice.list === 'active' && choice.filter === filter}
          onPress={() => onChoose({ list: 'active', filter })}
        />
      ))}
      <OverviewRow
        {...DONE_ROW}
        count={completed}
        pressed={choice.list === 'done'}
        onPress={() => onChoose({ list: 'done', filter: 'all' })}
      />
      <div className="mt-auto px-2 pt-3 pb-1">
        <p className="flex justify-between text-muted text-xs">
          Schedules completed <span className="font-medium text-ink tabular-nums">{percent}%</span>
        </p>
        <div
          role="progressbar"
          aria-label="Schedules completed"
          aria-valuenow={percent}
          className="mt-1.5 h-1.5 overflow-hidden rounded-full bg-fill-strong"
        >
          <div style={{ width: `${percent}%` }} className="h-full rounded-full bg-accent" />
        </div>
      </div>
    </aside>
  )
})

interface OverviewRowProps extends RowLook {
  readonly count: number
  /**
   * Also given out as aria-pressed, so the choice is not told by the background alone.
   */
  readonly pressed: boolean
  readonly onPress: () => void
}

/**
 * A row without a singular of its own falls back to its label: 1 gives '1 open schedule' but '1
 * overdue'. Zero takes the plural, as in '0 open schedules'.
 */
function OverviewRow({ label, one = label, caption, icon: Icon, tint, count, pressed, onPress }: OverviewRowProps) {
  return (
    <button
      type="button"
      aria-pressed={pressed}
      onClick={onPress}
      className={`flex items-center gap-3 rounded-xl px-2 py-1.5 text-left ${INNER_FOCUS_RING} ${pressed ? 'bg-fill' : 'hover:bg-fill'}`}
    >
      <span
        style={tintStyle(tint)}
        className="grid size-8 shrink-0 place-items-center rounded-full bg-tint-soft text-tint-ink"
      >
        <Icon aria-hidden size={16} />
      </span>
      <span>
        <span className="block font-medium text-sm">
          {count} {count === 1 ? one : label}
        </span>
        <span className="block text-muted text-xs">{caption}</span>
      </span>
    </button>
  )
}
