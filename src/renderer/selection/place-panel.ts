const GAP_PX = 10
export const MARGIN_PX = 12

interface Size {
  readonly width: number
  readonly height: number
}

type Edges = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right'>

/** Centred below the anchor, or above it where only that fits; never beyond the area's sides or its bottom. */
export function placePanel(anchor: Edges, panel: Size, area: Size): { readonly top: number; readonly left: number } {
  const below = anchor.bottom + GAP_PX
  const above = anchor.top - GAP_PX - panel.height
  const lowest = area.height - panel.height - MARGIN_PX
  const centred = (anchor.left + anchor.right - panel.width) / 2
  return {
    top: below > lowest && above >= MARGIN_PX ? above : Math.min(below, lowest),
    left: Math.min(Math.max(centred, MARGIN_PX), area.width - panel.width - MARGIN_PX)
  }
}

/** The part of the window in which the element can be seen as it scrolls. */
export function visibleArea(element: Element): DOMRect {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent.getBoundingClientRect()
  }
  return windowArea()
}

/** What fixed positions inside the container count from: a transform or a filter makes that the container itself. */
export function fixedArea(container: Element): DOMRect {
  const { transform, translate, filter, backdropFilter } = getComputedStyle(container)
  const holdsFixed = [transform, translate, filter, backdropFilter].some((value) => value !== 'none')
  return holdsFixed ? container.getBoundingClientRect() : windowArea()
}

function windowArea(): DOMRect {
  return new DOMRect(0, 0, window.innerWidth, window.innerHeight)
}
