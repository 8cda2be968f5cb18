import { type PointerEvent, useEffect, useRef, useState } from 'react'

/** Less travel than this is a click. */
const CLICK_SLOP_PX = 3

interface Drag<Start> {
  readonly pointerId: number
  readonly from: number
  readonly start: Start
  readonly size: number | null
}

interface EdgeDragOptions<Start> {
  readonly axis: 'width' | 'height'
  /** Measures what is about to change; null when it can't be dragged now. */
  readonly measure: () => Start | null
  /** Shows the size that so much travel to the right or down makes, and returns it. */
  readonly show: (start: Start, travel: number) => number
  /** Gets the last size shown, or null after a mere click. */
  readonly onEnd: (size: number | null) => void
}

/** The pointer's side of a handle that is dragged to make something larger or smaller. */
export function useEdgeDrag<Start>({ axis, measure, show, onEnd }: EdgeDragOptions<Start>) {
  const drag = useRef<Drag<Start> | null>(null)
  const wasDragged = useRef(false)
  const [dragging, setDragging] = useState(false)
  const place = (event: PointerEvent) => (axis === 'width' ? event.clientX : event.clientY)

  const press = (event: PointerEvent) => {
    const start = event.button === 0 ? measure() : null
    if (start === null) return
    event.preventDefault()
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { pointerId: event.pointerId, from: place(event), start, size: null }
    // The style sheet makes mail frames ignore the pointer meanwhile, or they would swallow it.
    document.body.dataset.resizing = axis
    setDragging(true)
  }

  const move = (event: PointerEvent) => {
    const current = drag.current
    if (!current || event.pointerId !== current.pointerId) return
    const travel = place(event) - current.from
    if (current.size === null && Math.abs(travel) < CLICK_SLOP_PX) return
    drag.current = { ...current, size: show(current.start, travel) }
  }

  // Releasing, cancelling and losing the capture may all come; only the first finds a drag.
  const end = () => {
    const finished = drag.current
    if (!finished) return
    drag.current = null
    delete document.body.dataset.resizing
    setDragging(false)
    wasDragged.current = finished.size !== null
    onEnd(finished.size)
  }

  useEffect(
    () => () => {
      if (drag.current) delete document.body.dataset.resizing
    },
    []
  )

  return {
    /** Whether the last press was a drag: a double click that ends one means nothing. */
    wasDragged,
    handleProps: {
      'data-dragging': dragging || undefined,
      onPointerDown: press,
      onPointerMove: move,
      onPointerUp: end,
      onPointerCancel: end,
      onLostPointerCapture: end
    }
  }
}
