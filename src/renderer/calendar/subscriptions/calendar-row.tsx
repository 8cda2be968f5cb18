/*
 * Draws one calendar as a check box with a line of detail below its name. It holds no state:
 * `shown` sets the tick, and a click asks the parent through `onToggle`. A button with the role of
 * a check box stands in for the input.
 */
import { Check } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import type { CalendarColor } from '../../../shared/calendar/subscriptions.ts'
import { INNER_FOCUS_RING } from '../../kit/styles.ts'
import { tintStyle } from '../tints.ts'
import type { DetailLine } from './detail-lines.ts'

interface CalendarRowProps {
  readonly name: string
  readonly color: CalendarColor
  readonly shown: boolean
  /**
   * An error may take two lines, other text is cut after one; the tooltip has it in full.
   */
  readonly detail: DetailLine
  readonly onToggle: () => void
  /** Stands at the row's right. */
  readonly children?: ReactNode
}

export function CalendarRow({ name, color, shown, detail, onToggle, children }: CalendarRowProps) {
  // Ties the detail to the check box as its description, as `aria-label` makes the name alone its
  // label. Unique per row, since many rows share the page.
  const detailId = useId()
  return (
    <div className="flex items-center rounded-[9px] pr-1 hover:bg-fill">
      {/* biome-ignore lint/a11y/useSemanticElements: a check box of the platform can't be drawn like this. */}
      <button
        type="button"
        role="checkbox"
        aria-checked={shown}
        aria-label={name}
        aria-describedby={detailId}
        onClick={onToggle}
        style={tintStyle(color)}
        className={`flex min-w-0 flex-1 items-start gap-2.5 rounded-[9px] px-2 py-1.5 text-left ${INNER_FOCUS_RING}`}
      >
        <span
          className={`mt-0.5 grid size-4 shrink-0 place-items-center rounded-[5px] border-[1.5px] border-tint text-white ${shown ? 'bg-tint' : ''}`}
        >
          {shown && <Check aria-hidden size={11} strokeWidth={3.5} />}
        </span>
        <span className="min-w-0">
          <span className="block truncate font-medium text-sm">{name}</span>
          <span
            id={detailId}
            title={detail.text}
            className={`text-xs ${detail.error ? 'line-clamp-2 text-danger' : 'block truncate text-muted'}`}
          >
            {detail.text}
          </span>
        </span>
      </button>
      {children}
    </div>
  )
}
