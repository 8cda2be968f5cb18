/*
 * Draws the mail received per day as bars, each with its AI-summarized part filled in from the
 * bottom, between a heading with the total and a footer with average, peak and sent mail. The bars
 * share the peak day as their scale, so their heights can be compared. To a screen reader the
 * chart is a single image, which is why describeDay serves twice: as the tooltip of a column and
 * as an entry of the hidden list. The number of days decides how tightly the bars stand and where
 * their labels go.
 */
import type { ReactNode } from 'react'
import { type DailyPoint, totalReceived } from '../figures/daily-series.ts'
import { barLength } from '../figures/percent.ts'
import type { SnapshotProps } from '../figures/snapshot.ts'
import { plural, shouldShowAxisLabel } from '../words.ts'
import { CARD, CardHeading } from './card-parts.tsx'

/** More bars than this stand close together, and leave no room for a count above them. */
const ROOMY_BARS = 14

export function ActivityChartCard({ snapshot }: SnapshotProps) {
  // peakDay may be missing. The bars then get a scale of 1, and the footer leaves out its "Peak"
  // part.
  const { dailyActivity: points, chartWindowLabel, dailyAverage, peakDay, sentCount } = snapshot
  const total = totalReceived(points)
  // 14 days still get the wide gaps and the counts on hover; 15 days don't.
  const compact = points.length > ROOMY_BARS
  return (
    <div className={`${CARD} relative flex flex-col gap-3 p-4`}>
      <CardHeading title="Mail activity" subtitle={`${chartWindowLabel} · ${plural(total, 'email')} received`}>
        <div className="flex gap-3 text-muted text-xs">
          <Legend swatch="bg-accent-pale">Received</Legend>
          <Legend swatch="bg-accent">AI summarized</Legend>
        </div>
      </CardHeading>
      <div
        role="img"
        aria-label={`Daily mail activity over ${chartWindowLabel.toLowerCase()}, ${total} received`}
        className={`relative flex flex-1 pt-4 ${compact ? '@min-[520px]:gap-1 gap-0.5' : '@min-[520px]:gap-2 gap-1'}`}
      >
        <Gridlines />
        {points.map((point, index) => (
          <div key={point.dayStart} title={describeDay(point)} className="group flex min-w-0 flex-1 flex-col gap-1.5">
            <DayBar point={point} scale={peakDay?.count ?? 1} compact={compact} />
            <span
              className={`flex h-4 whitespace-nowrap @max-[420px]:text-[9px] text-[11px] text-muted ${labelPlace(index, points.length)}`}
            >
              {shouldShowAxisLabel(index, points.length) && point.shortLabel}
            </span>
          </div>
        ))}
      </div>
      {/* An image has no parts for a screen reader, and a tooltip needs a pointer. */}
      <ul aria-label="Mail activity by day" className="sr-only">
        {points.map((point) => (
          <li key={point.dayStart}>{describeDay(point)}</li>
        ))}
      </ul>
      <div className="flex flex-wrap gap-x-4 border-line border-t-[0.5px] pt-3 text-[13px] text-muted [&_b]:font-semibold [&_b]:text-ink">
        <p>
          Daily avg <b>{dailyAverage}</b>
        </p>
        {peakDay && (
          <p>
            Peak <b>{peakDay.count}</b> on {peakDay.label}
          </p>
        )}
        <p className="ml-auto">
          Sent <b>{sentCount}</b>
        </p>
      </div>
    </div>
  )
}

/** Behind the bars, from the tallest one's top down to the days' names. */
function Gridlines() {
  // The lines lie at the full height, at two thirds and at one third, as each of the three equal
  // rows has a border on top. The 22px at the bottom are the label row of 16px and the gap of 6px
  // above it, so a change to either in ActivityChartCard has to be made here too. The space at the
  // top matches the chart's own padding, which holds the count of the tallest bar.
  return (
    <div className="absolute inset-x-0 top-4 bottom-[22px] grid grid-rows-3">
      {[1, 2, 3].map((line) => (
        <div key={line} className="border-line/60 border-t border-dashed" />
      ))}
    </div>
  )
}

interface DayBarProps {
  readonly point: DailyPoint
  /** What fills the whole height. */
  readonly scale: number
  readonly compact: boolean
}

/**
 * The outer height sets received against the scale; the inner one is a percentage of the bar
 * itself, so it sets summarized against received. With 20 received, 5 summarized and a peak of 40,
 * the bar is measured as 20 of 40 and its fill as 5 of 20. A day without mail gets a flat line
 * that keeps its place in the row. The count stands outside the clipped box, and shows on hovering
 * anywhere in the column, since ActivityChartCard puts the `group` class there.
 */
function DayBar({ point: { received, summarized }, scale, compact }: DayBarProps) {
  const corners = compact ? 'rounded-t-[3px] rounded-b-[1px]' : '@min-[420px]:rounded-t-md rounded-t-sm rounded-b-xs'
  return (
    <div className="relative min-h-[168px] flex-1 forced-color-adjust-none">
      {received === 0 ? (
        <div className="absolute inset-x-0 bottom-0 mx-auto h-0.5 max-w-11 rounded-full bg-fill-strong" />
      ) : (
        <div
          style={{ height: `${barLength(received, scale, 10)}%` }}
          className="absolute inset-x-0 bottom-0 mx-auto max-w-11 transition-[height] duration-300"
        >
          {!compact && (
            <span className="absolute inset-x-0 bottom-full flex justify-center font-semibold text-[11px] tabular-nums opacity-0 transition-opacity group-hover:opacity-100">
              {received}
            </span>
          )}
          <div className={`flex h-full flex-col justify-end overflow-hidden bg-accent-pale ${corners}`}>
            {summarized > 0 && (
              <div style={{ height: `${barLength(summarized, received, 12)}%` }} className="bg-accent" />
            )}
          </div>
        </div>
      )}
    </div>
  )
}

/**
 * `swatch` has to be a complete class name written out in the source, as Tailwind doesn't find
 * names that are put together at run time.
 */
function Legend({ swatch, children }: { readonly swatch: string; readonly children: ReactNode }) {
  return (
    <span className="flex items-center gap-1.5">
      <span aria-hidden className={`size-2.5 rounded-[3px] forced-color-adjust-none ${swatch}`} />
      {children}
    </span>
  )
}

/**
 * The only place where a single day's sent mail shows; the bars leave it out.
 */
function describeDay({ label, received, summarized, sent }: DailyPoint): string {
  return `${label}: ${received} received, ${summarized} AI summarized, ${sent} sent`
}

/** A date is wider than its bar: the last one grows inwards, and so does the first where it has the room. */
function labelPlace(index: number, total: number): string {
  // Up to seven labels are all centred, the first and the last included, so the cases below are
  // for longer charts.
  if (total <= 7) return 'justify-center'
  if (index === 0) return '@min-[420px]:justify-start justify-center'
  // Counts the days after this one. Of 30 days, index 29 has none after it and ends at the right
  // edge; indexes 24 to 28 have 5 to 1 and disappear in a chart narrower than 340px; index 23 has
  // 6 and stays. With 14 days or fewer nothing is hidden.
  const following = total - 1 - index
  if (following === 0) return 'justify-end'
  // The last one needs the room of six bars in the narrowest chart.
  return total > ROOMY_BARS && following < 6 ? '@max-[340px]:invisible justify-center' : 'justify-center'
}
