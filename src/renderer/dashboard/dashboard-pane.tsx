/*
 * Puts the dashboard together: header on top, and below it a scrolling column of cards, or a
 * placeholder until the first snapshot is there. The pane holds the chosen range, asks
 * `useDashboard` for the figures of that range and hands the same snapshot to all the cards, so
 * they can't disagree with each other. The cards get their data as props and report nothing back;
 * only the header changes the range.
 */
import { useState } from 'react'
import { PANE_LIMITS } from '../kit/pane-widths.ts'
import { useNow } from '../state/clock.ts'
import { ActivityChartCard } from './cards/activity-chart-card.tsx'
import { DashboardAttention } from './cards/dashboard-attention.tsx'
import { DashboardHero } from './cards/dashboard-hero.tsx'
import { DashboardKpiGrid, KPI_COLUMNS } from './cards/kpi-grid.tsx'
import { MailboxesCard } from './cards/mailboxes-card.tsx'
import { OrganizationCard } from './cards/organization-card.tsx'
import { SummaryBreakdownCard } from './cards/summary-breakdown-card.tsx'
import { DashboardHeader } from './dashboard-header.tsx'
import type { DashboardRange } from './figures/ranges.ts'
import type { SnapshotProps } from './figures/snapshot.ts'
import { useDashboard } from './use-dashboard.ts'

/**
 * Used by the cards and by the placeholder, so that both have the same width and gaps.
 */
const COLUMN = 'mx-auto flex max-w-[1120px] flex-col gap-3'

/** The overview: what came, what was done, what waits, and what AI took off the user's hands. */
export function DashboardPane({ fill }: { readonly fill: boolean }) {
  const [range, setRange] = useState<DashboardRange>('all')
  // Empty until the first figures are ready, which is what the placeholder stands in for.
  const snapshot = useDashboard(range)
  // Read once here, so that the hero and the mailbox rows reckon from the same moment.
  const now = useNow()
  return (
    <section
      aria-label="Dashboard"
      data-keyboard-home
      tabIndex={-1}
      style={{ minWidth: PANE_LIMITS.list.min }}
      className={`@container outline-hidden flex flex-1 flex-col ${fill ? '' : 'border-line border-r-[0.5px]'}`}
    >
      <DashboardHeader range={range} onRange={setRange} fill={fill} />
      <div className="relative min-h-0 flex-1 overflow-y-auto @min-[520px]:p-5 p-3 [scrollbar-gutter:stable]">
        {snapshot ? (
          <div className={`${COLUMN} animate-fade-in`}>
            <DashboardHero snapshot={snapshot} now={now} />
            <DashboardKpiGrid snapshot={snapshot} />
            <DashboardAttention snapshot={snapshot} />
            <DashboardCharts snapshot={snapshot} />
            <DashboardMailboxes snapshot={snapshot} now={now} />
          </div>
        ) : (
          <Placeholder />
        )}
      </div>
    </section>
  )
}

/**
 * Stacked in a narrow pane, side by side at 7 to 5 from 860px on, the width at which the metric
 * grid goes to three columns.
 */
function DashboardCharts({ snapshot }: SnapshotProps) {
  return (
    <section aria-label="Mail trends and organization" className="grid @min-[860px]:grid-cols-[7fr_5fr] gap-3">
      <ActivityChartCard snapshot={snapshot} />
      <OrganizationCard snapshot={snapshot} />
    </section>
  )
}

function DashboardMailboxes({ snapshot, now }: SnapshotProps & { readonly now: number }) {
  return (
    <section aria-label="Mailboxes and impact summary" className="grid @min-[900px]:grid-cols-[7fr_5fr] gap-3">
      <MailboxesCard snapshot={snapshot} now={now} />
      <SummaryBreakdownCard snapshot={snapshot} />
    </section>
  )
}

/** The shapes of the first cards, so that nothing jumps when they come. */
function Placeholder() {
  // The six numbers stand for the six metric cards and serve just as keys; a change in the number
  // of cards needs one here too.
  return (
    <div role="status" aria-busy aria-label="Loading dashboard" className={`${COLUMN} animate-pulse`}>
      <div className="h-[187px] rounded-[20px] bg-fill" />
      <div className={KPI_COLUMNS}>
        {[1, 2, 3, 4, 5, 6].map((place) => (
          <div key={place} className="h-[151px] rounded-[20px] bg-fill" />
        ))}
      </div>
    </div>
  )
}
