import type { Virtualizer } from '@tanstack/react-virtual'
import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { MAIL_ROW } from '../state/mail-row.ts'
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
  // A line above the view that turns out higher or lower moves the view by itself. In a drawing in which lines come
  // and go it must not: that is part of the way that the anchor has moved.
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
    // Asking for the height takes in what has just been measured.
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
  // The list itself learns only with the next event where it has been scrolled to.
  const { scrollTop = 0, clientHeight = 0 } = list.scrollElement ?? {}
  list.getTotalSize()
  const { measurementsCache } = list
  // With nothing to do it gets no command: that would end the one which holds the first line in its place.
  if ((measurementsCache[top]?.start ?? 0) < scrollTop) list.scrollToIndex(top, { align: 'start' })
  else if ((measurementsCache[index]?.end ?? 0) > scrollTop + clientHeight) list.scrollToIndex(index, { align: 'end' })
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

  const drawnVariant = useRef(variant)
  useEffect(() => {
    const isRedrawn = drawnVariant.current !== variant
    drawnVariant.current = variant
    // A mail that was just closed has given the keyboard back to its row.
    const mailId = selectedMailId ?? focusedMailId()
    if (mailId === undefined) return
    // Heights are guesses until the lines have been drawn. Right after a change of the variant all of them are, and
    // would move the view for nothing.
    if (!isRedrawn) scrollToSelection(list, latest.current, mailId)
    const frame = requestAnimationFrame(() => scrollToSelection(list, latest.current, mailId))
    return () => cancelAnimationFrame(frame)
  }, [list, selectedMailId, variant])

  useEffect(() => {
    if (focusId !== null) scrollToSelection(list, latest.current, focusId)
  }, [list, focusId])
}

function focusedMailId(): string | undefined {
  return document.activeElement?.closest<HTMLElement>(MAIL_ROW)?.dataset.mailId
}
