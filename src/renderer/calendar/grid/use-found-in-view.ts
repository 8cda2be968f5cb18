import { type RefObject, useLayoutEffect } from 'react'
import type { DayContents } from './day-layout.ts'
import { minutesToPixels, SCROLL_MARGIN } from './hours.ts'
import { wayToColumn } from './use-column-in-view.ts'

interface FoundInView {
  readonly area: RefObject<HTMLElement | null>
  /** Stays at the top while the hours scroll. */
  readonly header: RefObject<HTMLElement | null>
  readonly gutter: number
  readonly days: readonly DayContents[]
  readonly query: string
}

/** Scrolls to what a search has found, or an evening's event would seem not to exist. */
export function useFoundInView({ area, header, gutter, days, query }: FoundInView): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another search moves the hours.
  useLayoutEffect(() => {
    if (!area.current || !header.current || query === '') return
    const element = area.current
    const { scrollTop, clientHeight } = element
    const bottom = scrollTop + clientHeight - header.current.offsetHeight
    const found = days.flatMap(({ timed }, column) =>
      timed.map((box) => ({
        top: minutesToPixels(box.top),
        aside: wayToColumn(element, { column, count: days.length, gutter })
      }))
    )
    // Better another hour than another day. Where the browser stops between two pixels, a column is almost whole.
    const beside = found.filter(({ aside }) => Math.abs(aside) < 1)
    const next = beside[0] ?? found[0]
    if (!next || beside.some(({ top }) => scrollTop <= top && top < bottom)) return
    element.scrollTo({ top: next.top - SCROLL_MARGIN, left: element.scrollLeft + next.aside })
  }, [query])
}
