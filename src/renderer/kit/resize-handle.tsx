import { type KeyboardEvent, useRef } from 'react'
import { clampPaneWidth, PANE_LIMITS, type Pane, roomToGrow, widthForKey } from './pane-widths.ts'
import { useEdgeDrag } from './use-edge-drag.ts'

interface ResizeHandleProps {
  readonly pane: Pane
  readonly label: string
  /** The width that is stored. */
  readonly width: number
  readonly onResize: (pane: Pane, width: number) => void
  readonly className?: string
}

/**
 * The right edge of a pane; it stands last inside the pane's own element and always acts on that. While it is
 * dragged only the element changes, so that nothing is drawn again but the layout.
 */
export function ResizeHandle({ pane, label, width, onResize, className = '' }: ResizeHandleProps) {
  const handle = useRef<HTMLDivElement>(null)
  const paneElement = () => handle.current?.parentElement ?? null
  const show = (pixels: number) => {
    const element = paneElement()
    if (element) element.style.width = `${pixels}px`
  }

  const { handleProps, wasDragged } = useEdgeDrag({
    axis: 'width',
    measure: () => {
      const element = paneElement()
      if (!element) return null
      const startWidth = element.getBoundingClientRect().width
      return { startWidth, widest: startWidth + roomToGrow(element) }
    },
    show: ({ startWidth, widest }, travel) => {
      const next = clampPaneWidth(pane, startWidth + travel, widest)
      show(next)
      return next
    },
    onEnd: (next) => {
      if (next === null) show(width)
      else onResize(pane, next)
    }
  })

  const pressKey = (event: KeyboardEvent) => {
    const element = paneElement()
    if (!element) return
    const current = element.getBoundingClientRect().width
    const next = widthForKey(pane, event.key, Math.round(current), current + roomToGrow(element))
    if (next === null) return
    event.preventDefault()
    onResize(pane, next)
  }

  const { min, max, initial } = PANE_LIMITS[pane]
  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that can be moved is no <hr>.
    <div
      ref={handle}
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation="vertical"
      aria-valuenow={width}
      aria-valuemin={min}
      aria-valuemax={max}
      {...handleProps}
      onKeyDown={pressKey}
      onDoubleClick={() => {
        if (!wasDragged.current) onResize(pane, initial)
      }}
      className={`no-drag group absolute inset-y-0 right-0 z-10 w-2 cursor-col-resize touch-none focus:outline-hidden ${className}`}
    >
      <span
        aria-hidden
        className="absolute inset-y-0 right-0 w-0.5 transition-colors group-hover:bg-accent-soft group-hover:delay-100 group-focus-visible:bg-accent group-data-[dragging]:bg-accent"
      />
    </div>
  )
}
