import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

interface Columns {
  /** The shown date's; -1 where no column has it. */
  readonly column: number
  readonly count: number
  /** What stays at the left edge while the columns scroll. */
  readonly gutter?: number
}

/**
 * Scrolls sideways until the shown date can be seen: when the grid appears, the date changes, or the grid gets
 * narrower, as it does beside an open mail.
 */
export function useColumnInView(area: RefObject<HTMLElement | null>, date: number, columns: Columns): void {
  const latest = useRef(columns)
  latest.current = columns

  // biome-ignore lint/correctness/useExhaustiveDependencies: each choice of a date asks for its column.
  useLayoutEffect(() => {
    if (area.current) showColumn(area.current, latest.current)
  }, [area, date, columns.count])

  useEffect(() => {
    const element = area.current
    if (!element) return
    let width = element.clientWidth
    const observer = new ResizeObserver(() => {
      if (element.clientWidth < width) showColumn(element, latest.current)
      width = element.clientWidth
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [area])
}

function showColumn(area: HTMLElement, columns: Columns): void {
  area.scrollLeft += wayToColumn(area, columns)
}

/** How far to scroll sideways until a column can be seen whole. */
export function wayToColumn(area: HTMLElement, { column, count, gutter = 0 }: Columns): number {
  if (column === -1) return 0
  const width = (area.scrollWidth - gutter) / count
  const left = column * width - area.scrollLeft
  return left < 0 ? left : Math.max(0, left + width + gutter - area.clientWidth)
}
