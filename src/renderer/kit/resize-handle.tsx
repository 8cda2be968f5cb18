import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import { clampPaneWidth, PANE_LIMITS, type Pane, roomToGrow, widthForKey } from './pane-widths.ts'

/** Less travel than this is a click. */
const CLICK_SLOP_PX = 3

interface Drag {
  readonly pointerId: number
  readonly startX: number
  readonly startWidth: number
  readonly widest: number
  readonly width: number
  readonly moved: boolean
}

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
  const drag = useRef<Drag | null>(null)
  const wasDragged = useRef(false)
  const [dragging, setDragging] = useState(false)

  const paneElement = () => handle.current?.parentElement ?? null
  const show = (pixels: number) => {
    const element = paneElement()
    if (element) element.style.width = `${pixels}px`
  }

  const press = (event: PointerEvent) => {
    const element = paneElement()
    if (event.button !== 0 || !element) return
    event.preventDefault()
    handle.current?.setPointerCapture(event.pointerId)
    const startWidth = element.getBoundingClientRect().width
    drag.current = {
      pointerId: event.pointerId,
      startX: event.clientX,
      startWidth,
      widest: startWidth + roomToGrow(element),
      width: startWidth,
      moved: false
    }
    // The style sheet makes mail frames ignore the pointer meanwhile, or they would swallow it.
    document.body.dataset.resizing = ''
    setDragging(true)
  }

  const move = (event: PointerEvent) => {
    const current = drag.current
    if (!current || event.pointerId !== current.pointerId) return
    const travel = event.clientX - current.startX
    if (!current.moved && Math.abs(travel) < CLICK_SLOP_PX) return
    const next = clampPaneWidth(pane, current.startWidth + travel, current.widest)
    drag.current = { ...current, width: next, moved: true }
    show(next)
  }

  // Releasing, cancelling and losing the capture may all come; only the first finds a drag.
  const end = () => {
    const finished = drag.current
    if (!finished) return
    drag.current = null
    delete document.body.dataset.resizing
    setDragging(false)
    wasDragged.current = finished.moved
    if (finished.moved) onResize(pane, finished.width)
    else show(width)
  }

  const pressKey = (event: KeyboardEvent) => {
    const element = paneElement()
    if (!element) return
    const current = element.getBoundingClientRect().width
    const next = widthForKey(pane, event.key, Math.round(current), current + roomToGrow(element))
    if (next === null) return
    event.preventDefault()
    onResize(pane, next)
  }

  useEffect(
    () => () => {
      if (drag.current) delete document.body.dataset.resizing
    },
    []
  )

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
      data-dragging={dragging || undefined}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
      onKeyDown={pressKey}
      onDoubleClick={() => {
        if (!wasDragged.current) onResize(pane, initial)
      }}
      className={`no-drag group absolute inset-y-0 right-0 z-10 w-2 cursor-col-resize touch-none outline-none ${className}`}
    >
      <span
        aria-hidden
        className="absolute inset-y-0 right-0 w-0.5 transition-colors group-hover:bg-accent-soft group-hover:delay-100 group-focus-visible:bg-accent group-data-[dragging]:bg-accent"
      />
    </div>
  )
}
