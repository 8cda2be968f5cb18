/*
 * Sorts to-dos and event occurrences into the days they fall on and works out where the timed ones
 * stand. `dayContents` makes entries for one day, split between the all-day row and the hours,
 * with boxes measured in minutes. `layoutTimed` then gives overlapping boxes their lanes, relying
 * on the order in which `dayContents` sorted them. Neither touches pixels or keeps anything
 * between calls.
 */
import { addLocalDays } from '../../../shared/calendar/calendar-dates.ts'
import { minutesOfDay } from '../calendar-days.ts'
import { type CalendarOccurrence, overlaps } from '../occurrences.ts'
import { type DatedTodo, isDateOnly } from '../todos/todo-rules.ts'

const DAY_MINUTES = 1440
const MIN_EVENT_MINUTES = 30
const TODO_MINUTES = 60

export type DayEntry =
  | {
      readonly kind: 'event'
      readonly key: string
      readonly occurrence: CalendarOccurrence
      readonly continued: boolean
    }
  | { readonly kind: 'todo'; readonly key: string; readonly todo: DatedTodo }

/** In minutes after the day's midnight. */
interface Box {
  readonly top: number
  readonly bottom: number
}

export interface DayContents {
  /** Its midnight. */
  readonly day: number
  readonly allDay: readonly DayEntry[]
  readonly timed: readonly (DayEntry & Box)[]
}

/** What of the to-dos and events belongs to the day, for its all-day row and for its hours. */
export function dayContents(
  day: number,
  todos: readonly DatedTodo[],
  occurrences: readonly CalendarOccurrence[]
): DayContents {
  // The next local midnight, not 24 hours later, so days on which the clocks change end in the
  // right place.
  const dayEnd = addLocalDays(day, 1)
  const events = occurrences.filter((occurrence) => overlaps(occurrence, day, dayEnd))
  // The end is exclusive: a to-do due exactly at midnight belongs to the day that begins then.
  const dated = todos.filter(({ dueAt }) => day <= dueAt && dueAt < dayEnd)
  const timed = [
    ...dated.filter((todo) => !isDateOnly(todo)).map((todo) => ({ ...todoEntry(todo), ...todoBox(todo) })),
    ...events
      .filter(({ allDayRow }) => !allDayRow)
      .map((one) => ({ ...eventEntry(one, day), ...eventBox(one, day, dayEnd) }))
  ]
  return {
    day,
    allDay: [
      ...events.filter(({ allDayRow }) => allDayRow).map((one) => eventEntry(one, day)),
      ...dated.filter(isDateOnly).map(todoEntry)
    ],
    timed: timed.sort((a, b) => a.top - b.top || b.bottom - a.bottom || a.key.localeCompare(b.key))
  }
}

/** Boxes that overlap, also through others, share the column's width. They come sorted by their tops. */
export function layoutTimed<Timed extends Box>(boxes: readonly Timed[]): (Timed & { lane: number; lanes: number })[] {
  // Each placed box keeps a reference to its group's `laneEnds`, not a count, since later boxes
  // may still add lanes. The length is read after the loop.
  const placed: { readonly box: Timed; readonly lane: number; readonly laneEnds: readonly number[] }[] = []
  let laneEnds: number[] = []
  let groupEnd = -Infinity
  for (const box of boxes) {
    // A new array, because emptying the old one would change the lane count of the finished group.
    // Boxes 540–600, 570–660 and 600–630 form one group: the third reuses lane 0, and all three
    // get `lanes` 2.
    if (box.top >= groupEnd) laneEnds = []
    const free = laneEnds.findIndex((end) => end <= box.top)
    const lane = free === -1 ? laneEnds.length : free
    laneEnds[lane] = box.bottom
    groupEnd = Math.max(groupEnd, box.bottom)
    placed.push({ box, lane, laneEnds })
  }
  return placed.map(({ box, lane, laneEnds }) => ({ ...box, lane, lanes: laneEnds.length }))
}

function eventEntry(occurrence: CalendarOccurrence, day: number): DayEntry {
  return { kind: 'event', key: occurrence.key, occurrence, continued: occurrence.start < day }
}

function todoEntry(todo: DatedTodo): DayEntry {
  return { kind: 'todo', key: todo.id, todo }
}

function eventBox({ start, end }: CalendarOccurrence, dayStart: number, dayEnd: number): Box {
  const top = start <= dayStart ? 0 : minutesOfDay(start)
  // An end at or after the next midnight counts as 1440, as its own minutes of the day would start
  // again from 0. The minimum height may pass the day's end: 23:50 to midnight becomes 1430–1460.
  return { top, bottom: Math.max(end >= dayEnd ? DAY_MINUTES : minutesOfDay(end), top + MIN_EVENT_MINUTES) }
}

function todoBox({ dueAt }: DatedTodo): Box {
  const top = minutesOfDay(dueAt)
  return { top, bottom: top + TODO_MINUTES }
}
