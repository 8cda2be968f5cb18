import { parseTime, type TimeValue, type ZoneResolver } from './calendar-dates.ts'
import type { RecurrenceRule } from './calendar-feed.ts'
import { DAY_MS, timeOfDay } from './day-numbers.ts'
import type { EventClock } from './event-clock.ts'
import { type PeriodBudget, withoutCount } from './expand-rule.ts'
import type { Steps } from './steps.ts'
import { epochToWall } from './time-zones.ts'

const MAX_INTERVAL = 1000
const MAX_COUNT = 100_000
const MAX_WEEKS = 53
const MINUTE_MS = 60_000

const FREQUENCIES = ['daily', 'weekly', 'monthly', 'yearly'] as const
const WEEKDAYS = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA']
const MONDAY = 1
const WEEKDAY = /^([+-]?\d\d?)?(SU|MO|TU|WE|TH|FR|SA)$/

/** An event's rule, or nothing where it is malformed or of a kind that isn't followed here. */
export function* parseRule(
  value: string,
  clock: EventClock,
  resolveZone: ZoneResolver,
  budget?: PeriodBudget
): Steps<RecurrenceRule | undefined> {
  const rule = readRule(value, (until) => untilWall(until, clock, resolveZone))
  return rule && (yield* withoutCount(rule, clock.start, budget))
}

/** The rule as it is written; `toWall` puts its end on the clock of the start. */
export function readRule(value: string, toWall: (until: TimeValue) => number): RecurrenceRule | undefined {
  const parts = readParts(value)
  const freq = FREQUENCIES.find((name) => name.toUpperCase() === parts.get('FREQ'))
  if (!freq || parts.has('BYWEEKNO') || parts.has('BYYEARDAY')) return undefined

  let valid = true
  /** One part that can't be read spoils the rule: the rest would show the event on wrong days. */
  const part = <Value>(name: string, read: (text: string) => Value | undefined) => {
    const text = parts.get(name)
    const found = text === undefined ? undefined : read(text)
    if (text !== undefined && found === undefined) valid = false
    return found
  }
  const interval = part('INTERVAL', (text) => wholeNumber(text, 1, Infinity)) ?? 1
  // Some write -1 for a series without a count.
  const count = parts.get('COUNT')?.startsWith('-')
    ? undefined
    : part('COUNT', (text) => wholeNumber(text, 1, Infinity))
  const until = part('UNTIL', parseTime)
  const byDay = part('BYDAY', (text) => list(text, weekday))
  const byMonthDay = part('BYMONTHDAY', (text) => numberList(text, -31, 31))
  const byMonth = part('BYMONTH', (text) => numberList(text, 1, 12))
  const bySetPos = part('BYSETPOS', (text) => numberList(text, -366, 366))
  if (!valid) return undefined

  const weekStart = WEEKDAYS.indexOf(parts.get('WKST') ?? '')
  return {
    freq,
    interval: Math.min(interval, MAX_INTERVAL),
    weekStart: weekStart === -1 ? MONDAY : weekStart,
    ...(until && { until: toWall(until) }),
    ...(count !== undefined && { count: Math.min(count, MAX_COUNT) }),
    ...(byDay && { byDay }),
    ...(byMonthDay && { byMonthDay }),
    ...(byMonth && { byMonth }),
    ...(bySetPos && { bySetPos })
  }
}

function readParts(value: string): ReadonlyMap<string, string> {
  const parts = new Map<string, string>()
  for (const piece of value.toUpperCase().split(';')) {
    const equals = piece.indexOf('=')
    if (equals > 0) parts.set(piece.slice(0, equals).trim(), piece.slice(equals + 1).trim())
  }
  return parts
}

function untilWall(until: TimeValue, clock: EventClock, resolveZone: ZoneResolver): number {
  if (clock.allDay) return until.utc ? lastDay(until.wall, resolveZone(undefined)) : until.wall - timeOfDay(until.wall)
  if (until.allDay) return until.wall + DAY_MS - 1
  return until.utc ? epochToWall(until.wall, clock.zone) : until.wall
}

/**
 * The day of a moment that ends a series of whole days. Exchange writes the midnight of its own zone, and a feed that
 * names none leaves open which that is: the nearest midnight in UTC is right for all zones but the farthest.
 */
function lastDay(until: number, feedZone: string | undefined): number {
  const wall = epochToWall(until, feedZone)
  const isElsewhere = feedZone === undefined && timeOfDay(wall) !== 0 && until % MINUTE_MS === 0
  return isElsewhere ? Math.round(until / DAY_MS) * DAY_MS : wall - timeOfDay(wall)
}

function list<Item>(text: string, read: (item: string) => Item | undefined): Item[] | undefined {
  const items = text.split(',').map((item) => read(item.trim()))
  return items.every((item) => item !== undefined) ? items : undefined
}

function numberList(text: string, min: number, max: number): number[] | undefined {
  return list(text, (item) => wholeNumber(item, min, max))
}

/** Rules count from 1 and from -1: a zero is never meant. */
function wholeNumber(text: string, min: number, max: number): number | undefined {
  const number = Number(text)
  return Number.isInteger(number) && number !== 0 && number >= min && number <= max ? number : undefined
}

function weekday(text: string): { day: number; nth?: number } | undefined {
  const [, digits, name] = WEEKDAY.exec(text) ?? []
  if (name === undefined) return undefined
  const day = WEEKDAYS.indexOf(name)
  if (digits === undefined) return { day }
  const nth = wholeNumber(digits, -MAX_WEEKS, MAX_WEEKS)
  return nth === undefined ? undefined : { day, nth }
}
