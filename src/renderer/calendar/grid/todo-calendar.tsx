/*
 * Puts the toolbar above the grid that suits the view and prepares the days that the grid draws.
 * Date and view belong to the parent, and changes to them go back through callbacks. The to-dos
 * are first narrowed to those with a date, then sorted with the events into one `DayContents` per
 * shown day.
 */
import { CalendarDays } from 'lucide-react'
import { memo, useMemo } from 'react'
import type { Todo } from '../../store/todo.ts'
import { calendarDays } from '../calendar-days.ts'
import type { CalendarOccurrence } from '../occurrences.ts'
import { isDated } from '../todos/todo-rules.ts'
import { CalendarToolbar, type CalendarToolbarProps } from './calendar-toolbar.tsx'
import { dayContents } from './day-layout.ts'
import type { GridProps } from './grid-props.ts'
import { HourGrid } from './hour-grid.tsx'
import { MonthGrid } from './month-grid.tsx'

interface TodoCalendarProps extends CalendarToolbarProps, Pick<GridProps, 'query' | 'now' | 'onCreate' | 'onEdit'> {
  readonly todos: readonly Todo[]
  readonly events: readonly CalendarOccurrence[]
  readonly todosHidden: boolean
}

/** The to-dos that have a date beside the events of the subscribed calendars. It only reports what the user asks for. */
export const TodoCalendar = memo(function TodoCalendar({
  todos,
  events,
  todosHidden,
  date,
  view,
  onDate,
  onView,
  ...grid
}: TodoCalendarProps) {
  const dated = useMemo(() => todos.filter(isDated), [todos])
  // `now` and `query` are left out on purpose of the dependencies: the days don't rest on them, so
  // a tick of the clock or a typed letter doesn't sort everything again.
  const days = useMemo(
    () => calendarDays(date, view).map((day) => dayContents(day, dated, events)),
    [date, view, dated, events]
  )
  const openDay = (day: number) => {
    onDate(day)
    onView('day')
  }
  // Day and week share a component, so changing between them keeps `HourGrid` mounted, while going
  // to or from a month mounts the other grid afresh.
  const Grid = view === 'month' ? MonthGrid : HourGrid
  return (
    <div className="flex min-w-0 flex-1 flex-col">
      <CalendarToolbar date={date} view={view} onDate={onDate} onView={onView} />
      <Grid days={days} date={date} onOpenDay={openDay} {...grid} />
      {dated.length === 0 && events.length === 0 && !todosHidden && (
        <p className="flex items-center gap-2 border-line border-t-[0.5px] px-5 py-2 text-muted text-xs">
          <CalendarDays aria-hidden size={14} className="shrink-0" />
          Add a date to a schedule to see it on your calendar.
        </p>
      )}
    </div>
  )
})
