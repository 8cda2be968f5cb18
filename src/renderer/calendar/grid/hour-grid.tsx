/*
 * Draws one day or a week as columns of hours inside a single scroll area, under a sticky header
 * with the day buttons and the all-day row. The hour slots fill the body, and a layer of day
 * columns lies over them, where `layoutTimed` turns each day's timed entries into lanes. Hooks on
 * the shared scroll area bring the chosen column and search results into view, while the grid
 * itself sets the opening hour and uncovers focused buttons.
 */
import { format, getDay, isSameDay } from 'date-fns'
import { type FocusEvent, useLayoutEffect, useRef } from 'react'
import { INNER_FOCUS_RING } from '../../kit/styles.ts'
import { minutesOfDay } from '../calendar-days.ts'
import { type DayContents, layoutTimed } from './day-layout.ts'
import { DayNumber } from './day-number.tsx'
import { EntryCard } from './entry-card.tsx'
import type { GridProps } from './grid-props.ts'
import { HourSlots } from './hour-slots.tsx'
import { HOUR_HEIGHT, HOURS, hourLabel, minutesToPixels, SCROLL_MARGIN } from './hours.ts'
import { useColumnInView } from './use-column-in-view.ts'
import { useFoundInView } from './use-found-in-view.ts'
import { useRovingGrid } from './use-roving-grid.ts'

/**
 * Width in pixels of the hour labels' column. The header's cells, the scroll padding and both
 * scrolling hooks use the same number, so that the columns line up and what is scrolled to isn't
 * left under the sticky labels.
 */
const GUTTER = 58
/** With room below the last hour for what is due late in it. */
const BODY_HEIGHT = HOURS.length * HOUR_HEIGHT + 64
/** The day opens a little above seven o'clock. */
const FIRST_SCROLL = 7 * HOUR_HEIGHT - SCROLL_MARGIN

const gutterClass = 'sticky left-0 z-10 shrink-0 bg-canvas pr-2 text-right text-[11px] text-muted tabular-nums'
const columnClass = 'min-w-0 flex-1 border-line border-l-[0.5px]'
const todayClass = 'bg-accent/5'

/** A day or a week, hour by hour. */
export function HourGrid(props: GridProps) {
  const { days, date, query, now, onCreate, onEdit } = props
  const scrollArea = useRef<HTMLDivElement>(null)
  const header = useRef<HTMLDivElement>(null)
  const isWeek = days.length > 1

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the view starts in the morning.
  useLayoutEffect(() => {
    // 7 × 72 − 12 = 492 pixels. It runs on mounting and on a change between day and week, but not
    // on stepping to another date, which keeps the hour the user had scrolled to.
    scrollArea.current?.scrollTo({ top: FIRST_SCROLL })
  }, [isWeek])
  useColumnInView(scrollArea, date, { column: columnOf(date, days), count: days.length, gutter: GUTTER })
  useFoundInView({ area: scrollArea, header, gutter: GUTTER, days, query })

  /** The browser takes what lies under the header for visible. */
  const uncover = ({ target }: FocusEvent) => {
    // Focus from a mouse click is left alone, or the grid would jump under the pointer. React also
    // passes on focus events from portals, whose elements lie outside the scroll area, hence
    // `contains`.
    if (!header.current || !scrollArea.current?.contains(target) || !target.matches(':focus-visible')) return
    // With the header's bottom at 180 and the button's top at 150, 30 pixels are covered, and
    // scrolling by −30 brings the button down to the header's edge.
    const covered = header.current.getBoundingClientRect().bottom - target.getBoundingClientRect().top
    if (covered > 0) scrollArea.current.scrollBy({ top: -covered })
  }

  // The layer of day columns ignores the pointer, so a click between cards reaches the slot behind
  // it. The cards turn pointer events on again for themselves.
  return (
    <div
      ref={scrollArea}
      style={{ scrollPaddingLeft: GUTTER }}
      className="isolate min-h-0 flex-1 overflow-auto [overflow-anchor:none]"
    >
      <div className={isWeek ? 'min-w-[720px]' : 'min-w-[260px]'}>
        <div ref={header} className="sticky top-0 z-20 border-line border-b-[0.5px] bg-canvas">
          <DayButtons {...props} />
          <AllDayRow {...props} />
        </div>
        <div style={{ height: BODY_HEIGHT }} className="flex">
          <HourLabels />
          {/* biome-ignore lint/a11y/noStaticElementInteractions: it only watches the focus of the buttons inside. */}
          <div onFocus={uncover} className="relative min-w-0 flex-1">
            <HourSlots
              firstDay={days[0]?.day ?? date}
              dayCount={days.length}
              firstColumn={columnOf(date, days)}
              onCreate={onCreate}
            />
            <div className="pointer-events-none absolute inset-0 flex">
              {days.map((contents) => (
                <DayColumn
                  key={getDay(contents.day)}
                  contents={contents}
                  now={now}
                  tintsToday={isWeek}
                  onEdit={onEdit}
                />
              ))}
            </div>
          </div>
        </div>
      </div>
    </div>
  )
}

/**
 * The chosen day is passed as the roving grid's starting place, in a single row. Its background is
 * filled in a week, where it has to be told from the other days, but not in the view of a single
 * day.
 */
function DayButtons({ days, date, now, onOpenDay }: GridProps) {
  const dayButton = useRovingGrid(days.length, 1, { column: columnOf(date, days), row: 0 })
  return (
    <div data-roving className="flex">
      <div style={{ width: GUTTER }} className={gutterClass} />
      {days.map(({ day }, column) => {
        const today = isSameDay(day, now)
        return (
          <button
            key={day}
            {...dayButton(column, 0)}
            type="button"
            aria-label={`Open ${format(day, 'MMMM d, yyyy')}`}
            onClick={() => onOpenDay(day)}
            className={`my-1 flex h-8 min-w-0 flex-1 items-center justify-center gap-1.5 rounded-full hover:bg-fill ${INNER_FOCUS_RING} ${days.length > 1 && isSameDay(day, date) ? 'bg-fill' : ''}`}
          >
            {/* Drawn, not written: the button's name is the date alone. */}
            <span
              data-weekday={format(day, 'EEE')}
              className={`text-xs before:content-[attr(data-weekday)] ${today ? 'font-medium text-accent-ink' : 'text-muted'}`}
            />
            <DayNumber day={day} today={today} />
          </button>
        )
      })}
    </div>
  )
}

/** A crowded day scrolls by itself, or the header would leave no room for the hours. */
function AllDayRow({ days, now, onEdit }: GridProps) {
  // Entries get no `minutes` here, which makes `EntryCard` draw them as chips. The cells share
  // `columnClass` with the day columns below, so both rows divide the width alike.
  return (
    <div className="flex border-line border-t-[0.5px]">
      <div style={{ width: GUTTER }} className={`${gutterClass} pt-3`}>
        All day
      </div>
      {days.map(({ day, allDay }) => (
        <div key={day} className={`${columnClass} ${days.length > 1 && isSameDay(day, now) ? todayClass : ''}`}>
          <div className="flex max-h-[102px] min-h-10 flex-col gap-0.5 overflow-y-auto p-[3px]">
            {allDay.map((entry) => (
              <EntryCard key={entry.key} entry={entry} onEdit={onEdit} />
            ))}
          </div>
        </div>
      ))}
    </div>
  )
}

/**
 * Each label is moved up 8 pixels to sit across its hour's line: 09:00 stands at 9 × 72 − 8 = 640.
 * Midnight is placed at 4 instead, since −8 would put it under the header.
 */
function HourLabels() {
  return (
    <div aria-hidden style={{ width: GUTTER }} className={gutterClass}>
      {HOURS.map((hour) => (
        <span key={hour} style={{ top: hour === 0 ? 4 : hour * HOUR_HEIGHT - 8 }} className="absolute right-2">
          {hourLabel(hour)}
        </span>
      ))}
    </div>
  )
}

interface DayColumnProps extends Pick<GridProps, 'now' | 'onEdit'> {
  readonly contents: DayContents
  readonly tintsToday: boolean
}

/**
 * `HourGrid` keys the columns by weekday, so stepping to another week gives a mounted column a new
 * day instead of building a new one. An event from 9:00 to 10:30 is box 540–630: its top is 648 +
 * 2 pixels and its height 108 − 4, the rest being the gap between neighbours. In lane 1 of 2 it
 * starts at 50% and is 50% wide.
 */
function DayColumn({ contents: { day, timed }, now, tintsToday, onEdit }: DayColumnProps) {
  const today = isSameDay(day, now)
  return (
    <div className={`relative ${columnClass} ${today && tintsToday ? todayClass : ''}`}>
      {layoutTimed(timed).map((box, place) => (
        <div
          // The next week's events move into the cards that are there, which is quicker than making new ones.
          key={box.kind === 'event' ? place : box.key}
          style={{
            top: minutesToPixels(box.top) + 2,
            height: minutesToPixels(box.bottom - box.top) - 4,
            left: `${(box.lane / box.lanes) * 100}%`,
            width: `${100 / box.lanes}%`
          }}
          // Most hours are scrolled out of sight, and their cards needn't be laid out.
          className="absolute px-[3px] [content-visibility:auto]"
        >
          <EntryCard entry={box} minutes={box.bottom - box.top} onEdit={onEdit} />
        </div>
      ))}
      {today && (
        <div style={{ top: minutesToPixels(minutesOfDay(now)) }} className="absolute inset-x-0 h-px bg-danger">
          <span className="absolute -top-[3px] left-0 size-[7px] rounded-full bg-danger" />
        </div>
      )}
    </div>
  )
}

/**
 * Compares days, not timestamps, because `date` may carry a time while the columns hold midnights.
 * Without a match the result is −1.
 */
function columnOf(date: number, days: readonly DayContents[]): number {
  return days.findIndex(({ day }) => isSameDay(day, date))
}
