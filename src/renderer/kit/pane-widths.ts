export type Pane = 'sidebar' | 'list' | 'todo'
export type PaneWidths = Readonly<Record<Pane, number>>

export const PANE_LIMITS: Readonly<
  Record<Pane, { readonly min: number; readonly max: number; readonly initial: number }>
> = {
  sidebar: { min: 200, max: 360, initial: 248 },
  list: { min: 280, max: 720, initial: 360 },
  todo: { min: 280, max: 720, initial: 400 }
}

export const DEFAULT_PANE_WIDTHS: PaneWidths = {
  sidebar: PANE_LIMITS.sidebar.initial,
  list: PANE_LIMITS.list.initial,
  todo: PANE_LIMITS.todo.initial
}

/** The least width of the reader and of what takes its place. */
export const READER_MIN_WIDTH = 540

/** The column in place of a hidden sidebar. */
export const RAIL_WIDTH = 84

const KEY_STEP = 16

/** A width within the pane's limits; its least width wins over a lack of room. */
export function clampPaneWidth(pane: Pane, width: number, widest = Number.POSITIVE_INFINITY): number {
  const { min, max } = PANE_LIMITS[pane]
  return Math.round(Math.max(min, Math.min(width, max, widest)))
}

/** The width that a key gives, or null for a key that is none of the handle's business. */
export function widthForKey(pane: Pane, key: string, width: number, widest: number): number | null {
  const { min, max } = PANE_LIMITS[pane]
  const wanted = new Map([
    ['ArrowLeft', width - KEY_STEP],
    ['ArrowRight', width + KEY_STEP],
    ['Home', min],
    ['End', max]
  ]).get(key)
  return wanted === undefined ? null : clampPaneWidth(pane, wanted, widest)
}

/** Stored widths, whatever was stored. */
export function sanitizePaneWidths(stored: unknown): PaneWidths {
  const widths = (typeof stored === 'object' ? stored : null) as Partial<Record<Pane, unknown>> | null
  const widthOf = (pane: Pane): number => {
    const width = widths?.[pane]
    return typeof width === 'number' && Number.isFinite(width) ? clampPaneWidth(pane, width) : PANE_LIMITS[pane].initial
  }
  return { sidebar: widthOf('sidebar'), list: widthOf('list'), todo: widthOf('todo') }
}

/** How many pixels the flexible panes beside this one can still give up. */
export function roomToGrow(pane: Element): number {
  const neighbours = Array.from(pane.parentElement?.children ?? []).flatMap(laidOut)
  return neighbours
    .filter((element) => element !== pane)
    .reduce((room, element) => {
      const { flexGrow, minWidth } = getComputedStyle(element)
      if (Number.parseFloat(flexGrow) <= 0) return room
      const least = Number.parseFloat(minWidth) || 0
      return room + Math.max(0, element.getBoundingClientRect().width - least)
    }, 0)
}

/** An element that only groups others leaves the layout to them. */
function laidOut(element: Element): readonly Element[] {
  return getComputedStyle(element).display === 'contents' ? Array.from(element.children) : [element]
}

/** The style of what stands at the right. In a much enlarged window it takes what the narrowest sidebar and its margin leave. */
export const READER_PLACE = {
  minWidth: `min(${READER_MIN_WIDTH}px, 100vw - ${PANE_LIMITS.sidebar.min + 8}px)`
} as const
