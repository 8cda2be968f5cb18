import type { KeyboardEvent, RefObject } from 'react'
import { useEdgeDrag } from '../kit/use-edge-drag.ts'
import { useApp } from '../state/app.ts'
import { toastError } from '../state/toast-error.ts'
import { updatePrefs } from '../store/preferences.ts'
import { clampComposerHeight, composerHeightForKey, FIXED_MAX_HEIGHT } from './composer-height.ts'

interface ComposerResizeHandleProps {
  readonly card: RefObject<HTMLElement | null>
  readonly minHeight: number
}

/** The card's top edge. While it is dragged, only the card changes; its height is stored once at the end. */
export function ComposerResizeHandle({ card, minHeight }: ComposerResizeHandleProps) {
  const stored = useApp(({ prefs }) => prefs.composerHeight)
  const { handleProps, wasDragged } = useEdgeDrag({
    axis: 'height',
    measure: () =>
      card.current && { startHeight: card.current.getBoundingClientRect().height, room: roomOf(card.current) },
    show: ({ startHeight, room }, travel) => {
      const height = clampComposerHeight(startHeight - travel, room, minHeight)
      if (card.current) {
        card.current.style.height = `${height}px`
        card.current.style.maxHeight = FIXED_MAX_HEIGHT
      }
      return height
    },
    onEnd: (height) => {
      if (height !== null) saveHeight(height)
    }
  })

  const pressKey = (event: KeyboardEvent) => {
    if (!card.current) return
    const height = Math.round(card.current.getBoundingClientRect().height)
    const next = composerHeightForKey(event.key, height, roomOf(card.current), minHeight)
    if (next === null) return
    event.preventDefault()
    saveHeight(next)
  }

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
      {...handleProps}
      onKeyDown={pressKey}
      onDoubleClick={() => {
        if (!wasDragged.current) saveHeight(null)
      }}
      className="no-drag group absolute inset-x-10 -top-2 z-10 flex h-4 cursor-row-resize touch-none items-end justify-center focus:outline-hidden"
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
