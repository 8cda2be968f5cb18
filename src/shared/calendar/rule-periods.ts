import type { RecurrenceRule } from './calendar-feed.ts'
import { dayNumber, dayParts, modulo, monthLength, weekdayOf } from './day-numbers.ts'

/** A rule's days, weeks, months or years, numbered from the one in which the event starts. */
export interface Periods {
  indexOf(day: number): number
  firstDay(index: number): number
  /** The days that the rule picks there, in their order. */
  days(index: number): number[]
}

/** A run of days within which "the second Monday" or "the last day" is counted. */
interface Span {
  readonly first: number
  readonly length: number
}

const MONTHS = Array.from({ length: 12 }, (_, month) => month)

export function periodsOf(rule: RecurrenceRule, startDay: number): Periods {
  const periods = PERIODS[rule.freq](rule, startDay, dayTests(rule))
  if (!rule.bySetPos) return periods
  const positions = new Set(rule.bySetPos)
  const isPicked = (_day: number, place: number, { length }: readonly number[]) =>
    positions.has(place + 1) || positions.has(place - length)
  return { ...periods, days: (index) => periods.days(index).filter(isPicked) }
}

type DayTests = ReturnType<typeof dayTests>

/** Each part of a rule as a question to a day; one that the rule doesn't have lets every day pass. */
function dayTests({ byMonth, byMonthDay, byDay }: RecurrenceRule) {
  const months = byMonth && new Set(byMonth)
  const dates = byMonthDay && new Set(byMonthDay)
  const weekdays = byDay && new Set(byDay.map(({ day }) => day))
  const code = (weekday: number, nth: number) => nth * 7 + weekday
  const counted = byDay && new Set(byDay.map(({ day, nth = 0 }) => code(day, nth)))
  return {
    month: (month: number) => months?.has(modulo(month, 12) + 1) ?? true,
    date: (date: number, length: number) => !dates || dates.has(date) || dates.has(date - length - 1),
    weekday: (day: number) => weekdays?.has(weekdayOf(day)) ?? true,
    nthWeekday(day: number, { first, length }: Span) {
      if (!counted) return true
      const weekday = weekdayOf(day)
      return (
        counted.has(code(weekday, 0)) ||
        counted.has(code(weekday, Math.floor((day - first) / 7) + 1)) ||
        counted.has(code(weekday, -Math.ceil((first + length - day) / 7)))
      )
    }
  }
}

const PERIODS: Readonly<
  Record<RecurrenceRule['freq'], (rule: RecurrenceRule, startDay: number, tests: DayTests) => Periods>
> = {
  daily: (_rule, startDay, tests) => ({
    indexOf: (day) => day - startDay,
    firstDay: (index) => startDay + index,
    days(index) {
      const day = startDay + index
      const { year, month, date } = dayParts(day)
      return tests.month(month) && tests.weekday(day) && tests.date(date, monthLength(year, month)) ? [day] : []
    }
  }),

  weekly(rule, startDay, tests) {
    const firstDay = (index: number) => startDay - modulo(weekdayOf(startDay) - rule.weekStart, 7) + index * 7
    const isWeekday = rule.byDay ? tests.weekday : (day: number) => weekdayOf(day) === weekdayOf(startDay)
    return {
      indexOf: (day) => Math.floor((day - firstDay(0)) / 7),
      firstDay,
      days: (index) =>
        daysWhere({ first: firstDay(index), length: 7 }, (day) => isWeekday(day) && tests.month(dayParts(day).month))
    }
  },

  monthly(rule, startDay, tests) {
    const start = dayParts(startDay)
    return {
      indexOf(day) {
        const { year, month } = dayParts(day)
        return (year - start.year) * 12 + month - start.month
      },
      firstDay: (index) => dayNumber(start.year, start.month + index, 1),
      days(index) {
        if (!tests.month(start.month + index)) return []
        const month = monthSpan(start.year, start.month + index)
        return daysInMonth(rule, tests, start.date, month, month)
      }
    }
  },

  yearly(rule, startDay, tests) {
    const start = dayParts(startDay)
    const firstDay = (index: number) => dayNumber(start.year + index, 0, 1)
    const picksDays = rule.byMonth ?? rule.byMonthDay ?? rule.byDay
    const months = picksDays ? MONTHS.filter(tests.month) : [start.month]
    return {
      indexOf: (day) => dayParts(day).year - start.year,
      firstDay,
      days(index) {
        const year = { first: firstDay(index), length: firstDay(index + 1) - firstDay(index) }
        return months.flatMap((number) => {
          const month = monthSpan(start.year + index, number)
          return daysInMonth(rule, tests, start.date, month, rule.byMonth ? month : year)
        })
      }
    }
  }
}

/** A rule that names no days repeats the date of the start, and skips a month that hasn't got it. */
function daysInMonth(rule: RecurrenceRule, tests: DayTests, startDate: number, month: Span, countedIn: Span): number[] {
  if (!rule.byMonthDay && !rule.byDay) return startDate <= month.length ? [month.first + startDate - 1] : []
  return daysWhere(month, (day) => tests.date(day - month.first + 1, month.length) && tests.nthWeekday(day, countedIn))
}

function monthSpan(year: number, month: number): Span {
  return { first: dayNumber(year, month, 1), length: monthLength(year, month) }
}

function daysWhere({ first, length }: Span, passes: (day: number) => boolean): number[] {
  const days: number[] = []
  for (let day = first; day < first + length; day++) if (passes(day)) days.push(day)
  return days
}
