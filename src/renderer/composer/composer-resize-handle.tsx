import { type KeyboardEvent, type PointerEvent, type RefObject, useEffect, useRef, useState } from 'react'
import { useApp } from '../state/app.ts'
import { toastError } from '../state/toast-error.ts'
import { updatePrefs } from '../store/preferences.ts'
import { clampComposerHeight, composerHeightForKey, FIXED_MAX_HEIGHT } from './composer-height.ts'

/** Less travel than this is a click. */
const CLICK_SLOP_PX = 3

interface Drag {
  readonly pointerId: number
  readonly startY: number
  readonly startHeight: number
  readonly room: number
  readonly height: number
  readonly moved: boolean
}

interface ComposerResizeHandleProps {
  readonly card: RefObject<HTMLElement | null>
  readonly minHeight: number
}

/** The card's top edge. While it is dragged, only the card changes; its height is stored once at the end. */
export function ComposerResizeHandle({ card, minHeight }: ComposerResizeHandleProps) {
  const stored = useApp(({ prefs }) => prefs.composerHeight)
  const drag = useRef<Drag | null>(null)
  const wasDragged = useRef(false)
  const [dragging, setDragging] = useState(false)

  const press = (event: PointerEvent) => {
    if (event.button !== 0 || !card.current) return
    event.preventDefault()
    event.currentTarget.setPointerCapture(event.pointerId)
    const startHeight = card.current.getBoundingClientRect().height
    drag.current = {
      pointerId: event.pointerId,
      startY: event.clientY,
      startHeight,
      room: roomOf(card.current),
      height: startHeight,
      moved: false
    }
    document.body.dataset.resizing = 'height'
    setDragging(true)
  }

  const move = (event: PointerEvent) => {
    const current = drag.current
    if (!current || event.pointerId !== current.pointerId || !card.current) return
    const travel = event.clientY - current.startY
    if (!current.moved && Math.abs(travel) < CLICK_SLOP_PX) return
    const height = clampComposerHeight(current.startHeight - travel, current.room, minHeight)
    drag.current = { ...current, height, moved: true }
    card.current.style.height = `${height}px`
    card.current.style.maxHeight = FIXED_MAX_HEIGHT
  }

  // Releasing, cancelling and losing the capture may all come; only the first finds a drag.
  const end = () => {
    const finished = drag.current
    if (!finished) return
    drag.current = null
    delete document.body.dataset.resizing
    setDragging(false)
    wasDragged.current = finished.moved
    if (finished.moved) saveHeight(finished.height)
  }

  const pressKey = (event: KeyboardEvent) => {
    if (!card.current) return
    const height = Math.round(card.current.getBoundingClientRect().height)
    const next = composerHeightForKey(event.key, height, roomOf(card.current), minHeight)
    if (next === null) return
    event.preventDefault()
    saveHeight(next)
  }

  useEffect(
    () => () => {
      if (drag.current) delete document.body.dataset.resizing
    },
    []
  )

  return (
    // biome-ignore lint/a11y/useSemanticElements: a separator that can be moved is no <hr>.
    <div
      role="separator"
      tabIndex={0}
      aria-label="Resize the composer"
      aria-orientation="horizontal"
      aria-valuenow={stored ?? minHeight}
      aria-valuetext={stored === null ? 'Fits the text' : undefined}
      aria-valuemin={minHeight}
      title="Drag to resize · Double-click to fit the text"
      data-dragging={dragging || undefined}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
      onKeyDown={pressKey}
      onDoubleClick={() => {
        if (!wasDragged.current) saveHeight(null)
      }}
      className="no-drag group absolute inset-x-10 -top-2 z-10 flex h-4 cursor-row-resize touch-none items-end justify-center outline-none"
    >
      <span
        aria-hidden
        className="mb-0.5 h-1 w-9 rounded-full bg-fill-strong transition-colors group-hover:bg-faint group-focus-visible:bg-accent group-data-[dragging]:bg-accent"
      />
    </div>
  )
}

/** The height of the area that the card shares with the mail. */
function roomOf(card: HTMLElement): number {
  return card.parentElement?.getBoundingClientRect().height ?? 0
}

/** Null lets the card be as high as its text. */
function saveHeight(composerHeight: number | null): void {
  updatePrefs({ composerHeight }).catch((error: unknown) => toastError(error, 'Could not save the composer size.'))
}
