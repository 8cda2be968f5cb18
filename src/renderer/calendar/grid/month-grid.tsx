/*
 * Draws a month as rows of seven day cells, each with a button that opens the day, one that adds a
 * schedule, and a few of its entries as chips. The grid turns a day's index into a column and row,
 * which serve both as the cell's key and as its place for the arrow keys. What doesn't fit in a
 * cell is counted on a button that opens the day as well.
 */
import { format, isSameDay, isSameMonth, setHours } from 'date-fns'
import { Plus } from 'lucide-react'
import { useRef } from 'react'
import { IconButton } from '../../kit/icon-button.tsx'
import { FOCUS_RING } from '../../kit/styles.ts'
import type { DayContents } from './day-layout.ts'
import { DayNumber } from './day-number.tsx'
import { EntryCard } from './entry-card.tsx'
import type { GridProps } from './grid-props.ts'
import { useColumnInView } from './use-column-in-view.ts'
import { useRovingGrid } from './use-roving-grid.ts'

/**
 * Counts the lines under the day's number, including the one that says how many more there are.
 */
const MONTH_CELL_ITEMS = 3
const NEW_SCHEDULE_HOUR = 9

export function MonthGrid({ days, ...props }: GridProps) {
  // Expects whole weeks: a length that isn't a multiple of seven would give a fraction of a row.
  const weeks = days.length / 7
  // Index 9 is column 2 of row 1, the third day of the second week.
  const placeOf = (index: number) => ({ column: index % 7, row: Math.floor(index / 7) })
  const shown = placeOf(days.findIndex(({ day }) => isSameDay(day, props.date)))
  const dayButton = useRovingGrid(7, weeks, shown)
  const scrollArea = useRef<HTMLDivElement>(null)
  useColumnInView(scrollArea, props.date, { column: shown.column, count: 7 })
  return (
    <div ref={scrollArea} data-roving className="min-h-0 flex-1 overflow-auto">
      <div
        style={{ gridTemplateRows: `32px repeat(${weeks}, auto)` }}
        className="grid min-h-full min-w-[560px] grid-cols-7"
      >
        {days.slice(0, 7).map(({ day }) => (
          <div key={day} className="self-center px-2.5 text-muted text-xs">
            {format(day, 'EEE')}
          </div>
        ))}
        {days.map((contents, index) => {
          const { column, row } = placeOf(index)
          // Known by its place, a cell keeps the focus when the month changes.
          return <MonthCell key={`${column} ${row}`} contents={contents} roving={dayButton(column, row)} {...props} />
        })}
      </div>
    </div>
  )
}

interface MonthCellProps extends Omit<GridProps, 'days'> {
  readonly contents: DayContents
  /**
   * What the roving grid returns for one place, passed down so that the hook runs once for the
   * whole month.
   */
  readonly roving: ReturnType<ReturnType<typeof useRovingGrid>>
}

function MonthCell({ contents, roving, date, now, onOpenDay, onCreate, onEdit }: MonthCellProps) {
  const { day, allDay, timed } = contents
  // All-day entries come first, so in a full cell the timed ones are the first to be left out, the
  // latest before the earlier.
  const entries = [...allDay, ...timed]
  // Three entries are all shown. With four, the last line is needed for the count, so two are
  // shown above "+2 more"; "+1 more" can't occur, as that entry would have fitted in its place.
  const shown = entries.length > MONTH_CELL_ITEMS ? entries.slice(0, MONTH_CELL_ITEMS - 1) : entries
  const today = isSameDay(day, now)
  const dayName = format(day, 'MMMM d, yyyy')
  // The add button takes its `tabIndex` and key handler from the same place as the day's button,
  // so the two enter and leave the tab order together. It is hidden by opacity alone, which keeps
  // it focusable, and focus makes it visible.
  return (
    <div className="group flex min-h-[76px] min-w-0 flex-col gap-0.5 border-line border-t-[0.5px] border-r-[0.5px] p-1 nth-[7n]:border-r-0">
      <div className="flex justify-between">
        <button
          {...roving}
          type="button"
          aria-label={`Open ${dayName}`}
          onClick={() => onOpenDay(day)}
          className={`rounded-full hover:bg-fill ${FOCUS_RING} ${today || isSameMonth(day, date) ? '' : 'text-muted'}`}
        >
          <DayNumber day={day} today={today} />
        </button>
        <IconButton
          label={`Add schedule on ${dayName}`}
          tabIndex={roving.tabIndex}
          onKeyDown={roving.onKeyDown}
          onClick={() => onCreate(setHours(day, NEW_SCHEDULE_HOUR).getTime())}
          className="size-6! opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
        >
          <Plus size={14} />
        </IconButton>
      </div>
      {shown.map((entry) => (
        <EntryCard key={entry.key} entry={entry} onEdit={onEdit} />
      ))}
      {shown.length < entries.length && (
        <button
          type="button"
          onClick={() => onOpenDay(day)}
          className={`relative h-5 rounded-md px-2 text-left text-muted text-xs hover:bg-fill ${FOCUS_RING}`}
        >
          +{entries.length - shown.length} more<span className="sr-only"> on {format(day, 'MMMM d')}</span>
        </button>
      )}
    </div>
  )
}
