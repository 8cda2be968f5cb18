import { addLocalDays } from '../../../shared/calendar/calendar-dates.ts'

export type DashboardRange = '7d' | '30d' | 'all'

/** Whether a time counts. What is dated in the future does, in every range. */
export type InRange = (time: number) => boolean

/** How many days the chart shows. "All time" has no length, and gets two weeks. */
export const CHART_DAYS: Readonly<Record<DashboardRange, number>> = { '7d': 7, '30d': 30, all: 14 }

/** The local midnight with which a range begins; today is one of its days. */
export function rangeLowerBound(range: DashboardRange, now: number): number | undefined {
  return range === 'all' ? undefined : addLocalDays(now, 1 - CHART_DAYS[range])
}

export function rangeTest(range: DashboardRange, now: number): InRange {
  const bound = rangeLowerBound(range, now) ?? Number.NEGATIVE_INFINITY
  return (time) => time >= bound
}
