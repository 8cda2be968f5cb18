import type { Virtualizer } from '@tanstack/react-virtual'
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import type { ListLines, ListVariant } from './list-lines.ts'

export type ListVirtualizer = Virtualizer<HTMLDivElement, Element>

/**
 * Keeps the line at the top of the view where it is while lines come and go above it. At the very top nothing
 * is held: new mail shows itself there.
 */
export function useScrollAnchor(
  list: ListVirtualizer,
  lines: ListLines,
  variant: ListVariant,
  scrollArea: RefObject<HTMLDivElement | null>
): void {
  const anchor = useRef<{ readonly key: string; readonly start: number } | null>(null)
  const drawn = useRef({ lines, variant })
  // Where lines come or go, rows that are measured in the same drawing move the anchor, too: once is enough.
  if (drawn.current.lines !== lines) list.shouldAdjustScrollPositionOnItemSizeChange = () => false

  useLayoutEffect(() => {
    list.shouldAdjustScrollPositionOnItemSizeChange = undefined
    const previous = drawn.current
    drawn.current = { lines, variant }
    const area = scrollArea.current
    if (!area || !anchor.current || (previous.lines === lines && previous.variant === variant)) return
    const { key, start } = anchor.current
    const index = lines.indexOf(key)
    if (previous.variant !== variant) {
      // It forgets all heights, and only a line whose height changes would tell its own again.
      list.measure()
      for (const line of list.elementsCache.values()) list.measureElement(line)
      if (index > 0) list.scrollToIndex(index, { align: 'start' })
      return
    }
    // Reckons in what has just been measured.
    list.getTotalSize()
    const moved = (list.measurementsCache[index]?.start ?? start) - start
    if (area.scrollTop > 0 && moved !== 0) area.scrollTop += moved
  })

  // After every drawing, whatever caused it.
  useLayoutEffect(() => {
    const area = scrollArea.current
    const item = area && list.getVirtualItemForOffset(area.scrollTop)
    const line = item && lines.at(item.index)
    anchor.current = line ? { key: line.key, start: item.start } : null
  })
}

/** Scrolls as little as needed to show a mail, together with the heading right above it. */
function scrollToSelection(list: ListVirtualizer, lines: ListLines, mailId: string): void {
  const index = lines.indexOf(mailId)
  if (index === -1) return
  const top = lines.at(index - 1)?.kind === 'header' ? index - 1 : index
  const start = list.measurementsCache[top]?.start ?? 0
  if (start < (list.scrollOffset ?? 0)) list.scrollToIndex(top, { align: 'start' })
  else list.scrollToIndex(index, { align: 'auto' })
}

/** Follows the open mail and the moving end of a checked range; never a change of the lines alone. */
export function useKeepInView(
  list: ListVirtualizer,
  lines: ListLines,
  selectedMailId: string | null,
  focusId: string | null,
  variant: ListVariant
): void {
  const latest = useRef(lines)
  latest.current = lines

  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of the variant moves every line.
  useEffect(() => {
    // A mail that was just closed has given the keyboard back to its row.
    const mailId = selectedMailId ?? focusedMailId()
    if (mailId === undefined) return
    scrollToSelection(list, latest.current, mailId)
    // The heights around it are known only once it has been drawn.
    const frame = requestAnimationFrame(() => scrollToSelection(list, latest.current, mailId))
    return () => cancelAnimationFrame(frame)
  }, [list, selectedMailId, variant])

  useEffect(() => {
    if (focusId !== null) scrollToSelection(list, latest.current, focusId)
  }, [list, focusId])
}

function focusedMailId(): string | undefined {
  return document.activeElement?.closest<HTMLElement>('[data-testid="mail-row"]')?.dataset.mailId
}
