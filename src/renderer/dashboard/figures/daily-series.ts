/*
 * Counts received, summarized and sent mail per local day for the chart, with the average and the
 * busiest day. It lays out one empty point a day, oldest first, drops each mail of the window into
 * its day and then reads average and peak off the filled points.
 */
import { addLocalDays } from '../../../shared/calendar/calendar-dates.ts'
import type { CountedMail, MergedMail } from './merged-mail.ts'
import { CHART_DAYS, type DashboardRange } from './ranges.ts'

const MONTH_DAY_FORMAT: Intl.DateTimeFormatOptions = { month: 'short', day: 'numeric' }
const WEEKDAY_FORMAT: Intl.DateTimeFormatOptions = { weekday: 'short' }

export interface DailyPoint {
  /** Local midnight. */
  readonly dayStart: number
  readonly label: string
  /** What stands under its bar. */
  readonly shortLabel: string
  readonly received: number
  readonly summarized: number
  readonly sent: number
}

export interface DailySeries {
  /** The oldest day first, today last. */
  readonly points: readonly DailyPoint[]
  readonly windowLabel: string
  /** Received mails a day, to one decimal. */
  readonly average: number
  /** The earliest of the busiest days; none without mail. */
  readonly peak?: { readonly label: string; readonly count: number }
}

export function buildDailySeries(
  { received, sent }: Pick<CountedMail, 'received' | 'sent'>,
  isSummarized: (mail: MergedMail) => boolean,
  range: DashboardRange,
  now: number
): DailySeries {
  const days = CHART_DAYS[range]
  // A format keeps the time zone that it was made in, and computers travel.
  const monthDay = new Intl.DateTimeFormat('en-US', MONTH_DAY_FORMAT)
  // Weekday names would repeat in a window longer than a week.
  const short = days <= 7 ? new Intl.DateTimeFormat('en-US', WEEKDAY_FORMAT) : monthDay
  const points = Array.from({ length: days }, (_, index) => {
    // Counted in calendar days, not in steps of 24 hours, since a day with a clock change is
    // shorter or longer. With 7 days the offsets run from -6 to 0.
    const dayStart = addLocalDays(now, index + 1 - days)
    const labels = { label: monthDay.format(dayStart), shortLabel: short.format(dayStart) }
    return { dayStart, ...labels, received: 0, summarized: 0, sent: 0 }
  })
  // The end is tomorrow's midnight and excluded, so mail dated later has no bar.
  const [start, end] = [addLocalDays(now, 1 - days), addLocalDays(now, 1)]
  const pointAt = (time: number) =>
    time >= start && time < end ? points.findLast(({ dayStart }) => dayStart <= time) : undefined

  for (const mail of received) {
    const point = pointAt(mail.primary.date)
    if (!point) continue
    point.received++
    if (isSummarized(mail)) point.summarized++
  }
  for (const { date } of sent) {
    const point = pointAt(date)
    if (point) point.sent++
  }

  const most = Math.max(...points.map((point) => point.received))
  const peak = points.find((point) => most > 0 && point.received === most)
  // The total is scaled by ten before rounding: 5 mails in 7 days give 50 / 7, rounded 7, so 0.7.
  // Today counts as a full day.
  return {
    points,
    windowLabel: `Last ${days} days`,
    average: Math.round((totalReceived(points) * 10) / days) / 10,
    ...(peak && { peak: { label: peak.label, count: most } })
  }
}

export function totalReceived(points: readonly DailyPoint[]): number {
  return points.reduce((sum, { received }) => sum + received, 0)
}
