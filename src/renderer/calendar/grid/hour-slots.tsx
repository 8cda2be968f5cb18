/*
 * Lays out one button per hour and day as the grid's background, each reporting its own date and
 * hour through `onCreate`. The memo matters because all of these buttons are skipped when the
 * parent renders again with equal props, such as when the time moves on, provided `onCreate` stays
 * the same function.
 */
import { addDays, format, setHours } from 'date-fns'
import { memo } from 'react'
import { INNER_FOCUS_RING } from '../../kit/styles.ts'
import { HOUR_HEIGHT, HOURS, hourLabel } from './hours.ts'
import { useRovingGrid } from './use-roving-grid.ts'

const FIRST_FOCUSED_HOUR = 9

const slotClass = `border-line border-t-[0.5px] text-lg text-transparent before:content-['+'] hover:bg-fill hover:text-faint focus-visible:text-muted ${INNER_FOCUS_RING}`

interface HourSlotsProps {
  readonly firstDay: number
  readonly dayCount: number
  /** Where the Tab key enters. */
  readonly firstColumn: number
  readonly onCreate: (dateTime: number) => void
}

/** The hours of all shown days, behind what takes place in them. A click on one makes a to-do there. */
export const HourSlots = memo(function HourSlots({ firstDay, dayCount, firstColumn, onCreate }: HourSlotsProps) {
  // `HOURS` holds 0 to 23 in order, so an hour also serves as its row number.
  const slot = useRovingGrid(dayCount, HOURS.length, { column: firstColumn, row: FIRST_FOCUSED_HOUR })
  // The grid fills column by column, so the buttons must come out day by day, with all 24 hours of
  // one day before the next.
  const columns = Array.from({ length: dayCount }, (_, column) => column)
  return (
    <div
      data-roving
      style={{ gridTemplateRows: `repeat(${HOURS.length}, ${HOUR_HEIGHT}px)` }}
      className="grid auto-cols-fr grid-flow-col"
    >
      {columns.map((column) => {
        const day = addDays(firstDay, column)
        const dayName = format(day, 'MMM d')
        return HOURS.map((hour) => (
          <button
            key={hour}
            {...slot(column, hour)}
            type="button"
            aria-label={`Add schedule on ${dayName} at ${hourLabel(hour)}`}
            onClick={() => onCreate(setHours(day, hour).getTime())}
            className={slotClass}
          />
        ))
      })}
    </div>
  )
})
