/*
 * Renders the heading and controls above the calendar and holds no state. Today and the two arrows
 * report a new timestamp through `onDate`, the view switch reports through `onView`, and the
 * heading follows once the parent renders with the new props. The view also decides how far an
 * arrow steps and how the heading and the line under it are worded.
 */
import { addDays, addMonths, addWeeks, endOfWeek, format, getWeek, startOfWeek } from 'date-fns'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { IconButton } from '../../kit/icon-button.tsx'
import { Segmented } from '../../kit/segmented.tsx'
import { pillTinted } from '../../kit/styles.ts'
import { CALENDAR_VIEWS, type CalendarView } from '../calendar-days.ts'
import { optionsOf } from '../capitalized.ts'
import { CalendarsMenu } from '../subscriptions/calendars-menu.tsx'

/**
 * Steps go by the calendar, so a day of 23 or 25 hours still counts as one. `addMonths` stops at
 * the end of a shorter month: January 31, 2026 steps to February 28, and back from there to
 * January 28.
 */
const STEPS = { day: addDays, week: addWeeks, month: addMonths } as const

export interface CalendarToolbarProps {
  readonly date: number
  readonly view: CalendarView
  readonly onDate: (date: number) => void
  readonly onView: (view: CalendarView) => void
}

export function CalendarToolbar({ date, view, onDate, onView }: CalendarToolbarProps) {
  const step = (direction: 1 | -1) => onDate(STEPS[view](date, direction).getTime())
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 px-5 py-2.5">
      {/* Wide enough for each day's name, so that the buttons stay under the pointer that steps through the days. */}
      <div aria-live="polite" className="min-w-0 shrink grow basis-60">
        <h2 className="truncate font-bold text-lg leading-snug">
          {format(date, view === 'day' ? 'EEEE, MMMM d' : 'MMMM, yyyy')}
        </h2>
        <p className="text-muted text-xs">{subtitle(date, view)}</p>
      </div>
      <div className="flex flex-wrap items-center gap-2 text-sm">
        <CalendarsMenu />
        <button type="button" onClick={() => onDate(Date.now())} className={pillTinted}>
          Today
        </button>
        <div className="flex">
          <IconButton label={`Previous ${view}`} size="sm" onClick={() => step(-1)}>
            <ChevronLeft size={18} />
          </IconButton>
          <IconButton label={`Next ${view}`} size="sm" onClick={() => step(1)}>
            <ChevronRight size={18} />
          </IconButton>
        </div>
        <Segmented small label="Calendar view" options={optionsOf(CALENDAR_VIEWS)} value={view} onChange={onView} />
      </div>
    </div>
  )
}

/**
 * With date-fns's defaults a week starts on Sunday and week 1 holds January 1, so August 21, 2026
 * gives "Week 34 · Aug 16 – Aug 22".
 */
function subtitle(date: number, view: CalendarView): string {
  if (view === 'day') return format(date, 'yyyy')
  if (view === 'month') return 'Your month at a glance'
  return `Week ${getWeek(date)} · ${format(startOfWeek(date), 'MMM d')} – ${format(endOfWeek(date), 'MMM d')}`
}
