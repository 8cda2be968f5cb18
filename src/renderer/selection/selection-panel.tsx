import { type ReactNode, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { isFocusLost } from '../kit/focus-lost.ts'
import { fixedArea, MARGIN_PX, placePanel, visibleArea } from './place-panel.ts'
import { keepSelection } from './toolbar-parts.tsx'

interface SelectionPanelProps {
  readonly ref: RefObject<HTMLDivElement | null>
  /** The element that the selection belongs to. While the selection is scrolled out of view, so is the panel. */
  readonly source: Element
  /** Where the selection is now, in the window. */
  readonly anchor: () => DOMRect
  /** A dialog that lets nothing outside it be used. */
  readonly container?: Element
  readonly children: ReactNode
}

/** Floats beside selected text and follows it. */
export function SelectionPanel({ ref, source, anchor, container = document.body, children }: SelectionPanelProps) {
  const hasKeyboard = useRef(false)

  const place = useEffectEvent(() => {
    const panel = ref.current
    if (!panel) return
    const selected = anchor()
    const visible = visibleArea(source)
    const area = fixedArea(container)
    panel.style.maxWidth = `${area.width - 2 * MARGIN_PX}px`
    const shown = {
      top: Math.max(selected.top, visible.top) - area.top,
      bottom: Math.min(selected.bottom, visible.bottom) - area.top,
      left: selected.left - area.left,
      right: selected.right - area.left
    }
    const { top, left } = placePanel(shown, panel.getBoundingClientRect(), area)
    const visibility = shown.bottom > shown.top ? 'visible' : 'hidden'
    Object.assign(panel.style, { top: `${Math.round(top)}px`, left: `${Math.round(left)}px`, visibility })
  })

  useLayoutEffect(() => {
    place()
    // The button that was pressed has made way for what it asked for.
    if (hasKeyboard.current && ref.current && isFocusLost(ref.current)) ref.current.focus()
  })

  useEffect(() => {
    const follow = () => place()
    const listening = new AbortController()
    const { signal } = listening
    const sizes = new ResizeObserver(follow)
    for (const element of [source, ref.current]) if (element) sizes.observe(element)
    window.addEventListener('scroll', follow, { capture: true, signal })
    window.addEventListener('resize', follow, { signal })
    return () => {
      listening.abort()
      sizes.disconnect()
    }
  }, [source, ref])

  return createPortal(
    <section
      aria-label="Selection tools"
      ref={ref}
      data-selection-ui
      tabIndex={-1}
      className="fixed z-50 w-max outline-none *:max-w-full"
      onMouseDown={keepSelection}
      // A popover that holds the selection would take it for a press elsewhere, and close.
      onPointerDown={(event) => event.stopPropagation()}
      onFocus={() => {
        hasKeyboard.current = true
      }}
    >
      {children}
    </section>,
    container
  )
}
