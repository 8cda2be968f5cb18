/*
 * Draws the dashboard's title bar with the range switch, the refresh button and, when the pane
 * fills the window's remaining width, the assistant button. The chosen range lives in the parent:
 * the header shows it and reports a change through `onRange`. The sync state comes from the app
 * store.
 */
import { AssistantButton } from '../assistant/assistant-button.tsx'
import { Segmented } from '../kit/segmented.tsx'
import { RefreshButton } from '../mail-list/refresh-button.tsx'
import { useApp } from '../state/app.ts'
import type { DashboardRange } from './figures/ranges.ts'
import { DASHBOARD_RANGES } from './words.ts'

/**
 * `Segmented` expects `value` where the ranges have `id`. Mapping once at load keeps the same
 * array for all renders.
 */
const RANGE_OPTIONS = DASHBOARD_RANGES.map(({ id, label }) => ({ value: id, label }))

interface DashboardHeaderProps {
  readonly range: DashboardRange
  readonly onRange: (range: DashboardRange) => void
  /**
   * When set, the header also keeps room at its right end for the window controls.
   */
  readonly fill: boolean
}

export function DashboardHeader({ range, onRange, fill }: DashboardHeaderProps) {
  const syncing = useApp(({ syncing }) => syncing)
  return (
    <header
      className={`drag-region flex min-h-[68px] shrink-0 flex-wrap items-center gap-2 border-line border-b-[0.5px] pt-3.5 pb-3 @min-[520px]:pl-5 pl-3 ${fill ? 'pr-window-controls' : 'pr-3'}`}
    >
      <div className="mr-auto flex items-center gap-2.5">
        <h1 className="font-bold text-xl">Dashboard</h1>
        <span className="@min-[480px]:flex hidden items-center gap-1.5 rounded-full bg-success/8 px-2 py-0.5 font-medium text-success text-xs">
          <span aria-hidden className="size-1.5 rounded-full bg-(--tone-green)" />
          Live
        </span>
      </div>
      <div className="no-drag @max-[420px]:order-last @max-[420px]:w-full w-[216px] text-[13px]">
        <Segmented label="Dashboard time range" value={range} options={RANGE_OPTIONS} onChange={onRange} />
      </div>
      <RefreshButton syncing={syncing} />
      {fill && <AssistantButton />}
    </header>
  )
}
