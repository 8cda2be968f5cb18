export const DAY_MS = 86_400_000

/** Months count from 0, and weekdays from Sunday, which is 0. */
export interface DayParts {
  readonly year: number
  readonly month: number
  readonly date: number
  readonly weekday: number
}

/** The calendar repeats itself every 400 years. */
const ERA_YEARS = 400
const ERA_DAYS = 146_097
const FIRST_ERA = 2000

/**
 * Days since 1 January 1970; months and dates beyond their range roll over. Counted within one era, as
 * `Date.UTC` takes the year 50 for 1950, and a rule may walk further than a `Date` reaches.
 */
export function dayNumber(year: number, month: number, date: number): number {
  const fullYear = year + Math.floor(month / 12)
  const eras = Math.floor((fullYear - FIRST_ERA) / ERA_YEARS)
  return Date.UTC(fullYear - eras * ERA_YEARS, modulo(month, 12), date) / DAY_MS + eras * ERA_DAYS
}

export function dayParts(day: number): DayParts {
  const eras = Math.floor(day / ERA_DAYS)
  const date = new Date((day - eras * ERA_DAYS) * DAY_MS)
  return {
    year: date.getUTCFullYear() + eras * ERA_YEARS,
    month: date.getUTCMonth(),
    date: date.getUTCDate(),
    weekday: weekdayOf(day)
  }
}

export function weekdayOf(day: number): number {
  return modulo(day + 4, 7)
}

export function monthLength(year: number, month: number): number {
  return dayNumber(year, month + 1, 1) - dayNumber(year, month, 1)
}

/** The day on which a wall-clock time lies. */
export function dayOf(wall: number): number {
  return Math.floor(wall / DAY_MS)
}

export function timeOfDay(wall: number): number {
  return modulo(wall, DAY_MS)
}

/** Never negative, unlike `%`: calendars hold days before 1970. */
export function modulo(value: number, divisor: number): number {
  return ((value % divisor) + divisor) % divisor
}
