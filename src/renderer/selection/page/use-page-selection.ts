/*
 * Holds the watched selection as React state and gives the toolbar its keys. `watchSelection`
 * reports changes and passes on key presses while something is selected; Tab moves the focus into
 * the toolbar, and closing moves it back.
 */
import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import type { PageSelection } from './page-selection.ts'
import { watchSelection } from './watch-selection.ts'

/**
 * The selection that the toolbar is for. The toolbar hangs at the end of the page, so Tab leads straight into it;
 * Escape, or Tab beyond its ends, closes it and leads back.
 */
export function usePageSelection(toolbar: RefObject<HTMLElement | null>, onChange: () => void): PageSelection | null {
  const [selection, setSelection] = useState<PageSelection | null>(null)
  const changed = useEffectEvent(onChange)

  useEffect(() => {
    // Set when Tab leads into the toolbar, so that closing can return the focus there.
    let cameFrom: Element | null = null
    const hasFocus = () => toolbar.current?.contains(document.activeElement) ?? false
    const close = (event: KeyboardEvent) => {
      take(event)
      // Has to come before `clear`: that takes the toolbar off the page, and the focus inside it
      // would be lost.
      if (hasFocus() && cameFrom instanceof HTMLElement) cameFrom.focus({ preventScroll: true })
      watch.clear()
    }
    const tab = (event: KeyboardEvent) => {
      const buttons = [...(toolbar.current?.querySelectorAll('button') ?? [])]
      if (hasFocus()) {
        // Only the ends are handled. With three buttons, Tab on the third or Shift+Tab on the
        // first closes the toolbar; in between, the browser moves the focus itself.
        if (document.activeElement === buttons.at(event.shiftKey ? 0 : -1)) close(event)
      } else if (!event.shiftKey && buttons[0]?.checkVisibility({ visibilityProperty: true })) {
        take(event)
        cameFrom = document.activeElement
        buttons[0].focus()
      }
    }
    const watch = watchSelection({
      toolbar: () => toolbar.current,
      onChange(next) {
        setSelection(next)
        changed()
      },
      onKey(event) {
        // During composition these keys belong to the input method.
        if (event.isComposing) return
        if (event.key === 'Escape') close(event)
        else if (event.key === 'Tab') tab(event)
      }
    })
    return watch.stop
  }, [toolbar])

  return selection
}

/**
 * Stopping at once also keeps the key from listeners that were added later to the same target.
 */
function take(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
