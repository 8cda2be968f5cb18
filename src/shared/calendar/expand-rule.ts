import type { RecurrenceRule } from './calendar-feed.ts'
import { DAY_MS, dayOf, timeOfDay } from './day-numbers.ts'
import { type Periods, periodsOf } from './rule-periods.ts'
import { finish, type Steps } from './steps.ts'

export const MAX_PERIODS = 100_000
export const MAX_OCCURRENCES = 2000

/** The periods that may still be walked; all rules of a feed draw on one. */
export interface PeriodBudget {
  periods: number
}

/** The starts of a recurring event from `from` to `to`, both included. All are wall-clock times. */
export function expandRule(
  rule: RecurrenceRule,
  start: number,
  from: number,
  to: number,
  limit = MAX_OCCURRENCES
): number[] {
  return finish(walkRule(rule, start, { from, to, limit }))
}

/** Turns "so many times" into "until then", so that a view needn't count from the first occurrence. */
export function* withoutCount(rule: RecurrenceRule, start: number, budget?: PeriodBudget): Steps<RecurrenceRule> {
  const { count, ...rest } = rule
  if (count === undefined) return rule
  const starts = yield* walkRule(rule, start, { from: -Infinity, to: Infinity, limit: count }, budget)
  return { ...rest, until: Math.min(rule.until ?? Infinity, starts.at(-1) ?? start) }
}

interface Wanted {
  readonly from: number
  readonly to: number
  readonly limit: number
}

function* walkRule(
  rule: RecurrenceRule,
  start: number,
  { from, to, limit }: Wanted,
  budget: PeriodBudget = { periods: Infinity }
): Steps<number[]> {
  // The start is the first occurrence, also where the rule wouldn't pick it (RFC 5545, 3.8.5.3).
  const starts = from <= start && start <= to ? [start] : []
  let counted = 1
  const isComplete = () => starts.length >= limit || counted === rule.count
  if (isComplete()) return starts

  const end = Math.min(to, rule.until ?? Infinity)
  const periods = periodsOf(rule, dayOf(start))
  let index = firstPeriod(rule, periods, start, from)
  for (let walked = 0; walked < MAX_PERIODS && budget.periods > 0; walked++, index += rule.interval) {
    budget.periods--
    if (periods.firstDay(index) * DAY_MS > end) break
    for (const day of periods.days(index)) {
      const next = day * DAY_MS + timeOfDay(start)
      if (next <= start) continue
      if (next > end) return starts
      counted++
      if (next >= from) starts.push(next)
      if (isComplete()) return starts
    }
    yield
  }
  return starts
}

/** What lies before the days that are asked for is skipped, unless it has to be counted. */
function firstPeriod(rule: RecurrenceRule, periods: Periods, start: number, from: number): number {
  if (rule.count !== undefined || !Number.isFinite(from) || dayOf(from) <= dayOf(start)) return 0
  const index = periods.indexOf(dayOf(from))
  return index - (index % rule.interval)
}
