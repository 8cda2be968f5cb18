// The only file that knows the virtual list's library, and so the one to read when that changes: it reaches into
// how lines are told apart, when they are measured, and what a new height does to the view.

import { useVirtualizer, type Virtualizer } from '@tanstack/react-virtual'
import { type RefObject, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { MAIL_ROW } from '../state/mail-row.ts'
import { useUi } from '../state/ui.ts'
import { estimateSize, haveSameKeys, type ListLine, type ListLines, type ListVariant } from './list-lines.ts'

/** Lines drawn beyond each end of the view. */
const OVERSCAN = 10
/** So many lines go by their key from the start. */
const FIRST_KEYED = 1000

type ListVirtualizer = Virtualizer<HTMLDivElement, Element>

export interface DrawnLine {
  readonly line: ListLine
  readonly tabStop: boolean
  /** For the element that holds the line: its place, and what it is measured by. */
  readonly attributes: {
    readonly ref: (element: Element | null) => void
    readonly style: { readonly transform: string }
    readonly 'data-index': number
    readonly 'data-key': string
  }
}

/** Which lines to draw and where, and how high all of them are. Scrolls the area as the user would expect. */
export function useVirtualLines(
  lines: ListLines,
  variant: ListVariant,
  scrollArea: RefObject<HTMLDivElement | null>
): { readonly height: number; readonly drawn: readonly DrawnLine[] } {
  const [keyed, setKeyed] = useState(FIRST_KEYED)
  const getItemKey = useItemKey(lines, keyed)
  const list = useVirtualizer<HTMLDivElement, Element>({
    count: lines.count,
    getScrollElement: () => scrollArea.current,
    estimateSize: (index) => estimateSize(lines.kindAt(index), variant),
    getItemKey,
    overscan: OVERSCAN
  })
  // A drawing can be under way while the one before it is on the screen and measured. The lines there know their key,
  // but not yet their new place, and would tell their height as their neighbour's.
  list.indexFromElement = (element) =>
    indexNow(lines, element.getAttribute('data-key') ?? '', Number(element.getAttribute('data-index')))
  const items = list.getVirtualItems()
  const lastDrawn = items.at(-1)?.index ?? 0
  if (lastDrawn >= keyed) setKeyed(2 * lastDrawn)
  const tabStop = useTabStop(list, lines)
  useScrollAnchor(list, lines, variant, scrollArea)
  useTopOfNewList(list, scrollArea)
  useKeepInView(list, lines, variant)
  useHomeAndEnd(list, scrollArea)

  const drawn = items.flatMap(({ index, start }) => {
    const line = lines.at(index)
    if (!line) return []
    const style = { transform: `translateY(${start}px)` }
    const attributes = { ref: list.measureElement, style, 'data-index': index, 'data-key': line.key }
    return { line, tabStop: line.key === tabStop, attributes }
  })
  return { height: list.getTotalSize(), drawn }
}

/** Most of the time a line is where it was, which spares the search. */
function indexNow(lines: ListLines, key: string, lastIndex: number): number {
  return lines.itemKey(lastIndex) === key ? lastIndex : lines.indexOf(key)
}

/**
 * The same function while the same lines come: another one has all of them measured again. For that the library looks
 * up each key, which with 150,000 texts is a pause. Lines far below all that were drawn have no height to remember,
 * and go by their index.
 */
function useItemKey(lines: ListLines, keyed: number): (index: number) => string | number {
  const measured = useRef(lines)
  const { itemKey } = useMemo(() => {
    if (!haveSameKeys(measured.current, lines)) measured.current = lines
    return measured.current
  }, [lines])
  return useCallback((index) => (index < keyed ? itemKey(index) : index), [itemKey, keyed])
}

/**
 * The one row that the Tab key reaches, or whoever has no mouse would go through the whole mailbox to get to the
 * reader: the mail that was opened last, else the first in view.
 */
function useTabStop(list: ListVirtualizer, lines: ListLines) {
  const cursorMailId = useUi(({ cursorMailId }) => cursorMailId)
  const rows = list.getVirtualItems().filter(({ index }) => lines.at(index)?.kind === 'mail')
  const inView = rows.find(({ start }) => start >= (list.scrollOffset ?? 0))
  return (rows.find(({ key }) => key === cursorMailId) ?? inView ?? rows[0])?.key
}

/**
 * Keeps the line at the top of the view where it is while lines come and go above it. At the very top nothing
 * is held: new mail shows itself there.
 */
function useScrollAnchor(
  list: ListVirtualizer,
  lines: ListLines,
  variant: ListVariant,
  scrollArea: RefObject<HTMLDivElement | null>
): void {
  const anchor = useRef<{ readonly key: string; readonly index: number; readonly start: number } | null>(null)
  const [, redraw] = useState({})
  const { getItemKey } = list.options
  const drawn = useRef({ lines, getItemKey, variant })
  const isLaidOutAnew = drawn.current.lines !== lines || drawn.current.getItemKey !== getItemKey
  // A line above the view that turns out higher or lower moves the view by itself. In a drawing in which lines come
  // and go it must not: that is part of the way that the anchor has moved.
  if (isLaidOutAnew) list.shouldAdjustScrollPositionOnItemSizeChange = () => false

  useLayoutEffect(() => {
    list.shouldAdjustScrollPositionOnItemSizeChange = undefined
    const previous = drawn.current
    drawn.current = { lines, getItemKey, variant }
    const area = scrollArea.current
    if (!area || !anchor.current || (!isLaidOutAnew && previous.variant === variant)) return
    const { key, start } = anchor.current
    const index = indexNow(lines, key, anchor.current.index)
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
    if (area.scrollTop <= 0 || moved === 0) return
    area.scrollTop += moved
    // The list would learn of it only with the next event, and take lines that are measured before that to be in view.
    // That event then is no news to it, and draws nothing.
    list.scrollOffset = area.scrollTop
    redraw({})
  })

  // After every drawing, whatever caused it.
  useLayoutEffect(() => {
    const area = scrollArea.current
    const item = area && list.getVirtualItemForOffset(area.scrollTop)
    const line = item && lines.at(item.index)
    anchor.current = line ? { key: line.key, index: item.index, start: item.start } : null
  })
}

/** Another list begins at its top, wherever the one before it was left: what is new stands there. */
function useTopOfNewList(list: ListVirtualizer, scrollArea: RefObject<HTMLDivElement | null>): void {
  useEffect(
    () =>
      useUi.subscribe((now, before) => {
        const isOther = now.view !== before.view || now.tab !== before.tab || now.filter !== before.filter
        // When a search ends, the mail that it has found stays in sight.
        const isSearch = now.search !== before.search && now.search !== ''
        if (!scrollArea.current || !(isOther || isSearch)) return
        scrollArea.current.scrollTop = 0
        // The list itself would learn of it only after it has drawn the old place.
        list.scrollOffset = 0
      }),
    [list, scrollArea]
  )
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

/** Follows the open mail and the moving end of a checked range; of the changes of the lines, only a search's end. */
function useKeepInView(list: ListVirtualizer, lines: ListLines, variant: ListVariant): void {
  const selectedMailId = useUi(({ selectedMailId }) => selectedMailId)
  const focusId = useUi(({ checked }) => checked.focusId)
  const latest = useRef(lines)
  latest.current = lines

  const drawnVariant = useRef(variant)
  const isNew = useRef(true)
  useEffect(() => {
    const isRedrawn = drawnVariant.current !== variant
    drawnVariant.current = variant
    // A mail that was just closed has given the keyboard back to its row.
    // A list that comes back, as from behind an expanded mail, opens where it was left.
    const mailId = selectedMailId ?? focusedMailId() ?? (isNew.current ? useUi.getState().cursorMailId : null)
    // Heights are guesses until the lines have been drawn. Right after a change of the variant all of them are, and
    // would move the view for nothing.
    if (!isRedrawn && mailId !== null) scrollToSelection(list, latest.current, mailId)
    const frame = requestAnimationFrame(() => {
      isNew.current = false
      if (mailId !== null) scrollToSelection(list, latest.current, mailId)
    })
    return () => cancelAnimationFrame(frame)
  }, [list, selectedMailId, variant])

  useEffect(() => {
    if (focusId !== null) scrollToSelection(list, latest.current, focusId)
  }, [list, focusId])

  const { ids } = lines
  const listedSearch = useRef('')
  useEffect(() => {
    const { search, cursorMailId } = useUi.getState()
    // The rows come a while after the search has changed.
    const hasEnded = listedSearch.current !== '' && search === ''
    listedSearch.current = search
    const mailId = hasEnded && ids.find((id) => id === cursorMailId)
    if (mailId) scrollToSelection(list, latest.current, mailId)
  }, [list, ids])
}

function focusedMailId(): string | undefined {
  return document.activeElement?.closest<HTMLElement>(MAIL_ROW)?.dataset.mailId
}

/** The browser's own way there ends with the first line on it that turns out higher or lower than expected. */
function useHomeAndEnd(list: ListVirtualizer, scrollArea: RefObject<HTMLDivElement | null>): void {
  useEffect(() => {
    const area = scrollArea.current
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Home' && event.key !== 'End') return
      event.preventDefault()
      if (event.key === 'Home') list.scrollToIndex(0, { align: 'start' })
      else list.scrollToIndex(list.options.count - 1, { align: 'end' })
    }
    area?.addEventListener('keydown', onKeyDown)
    return () => area?.removeEventListener('keydown', onKeyDown)
  }, [list, scrollArea])
}
