const CONTROLS = 'button, a, input, select, [role="button"], [role="menuitem"], [role="option"]'

/** A slow double click: many systems allow as much. */
const DOUBLE_CLICK_MS = 500
/** Whoever clears a list presses the same button of one entry after the other, though hardly as fast as this. */
const NEXT_ENTRY_MS = 300
/** A hand may shake. */
const DOUBLE_CLICK_PX = 4

/**
 * Many people double-click everything. What the first click has put under the pointer must not take the second one:
 * it would press what nobody has seen yet, such as "Send" on the next draft, or close what has just opened. Nor must a
 * switch, which would go back, or a control with `data-once`, which by then acts on the next mail.
 */
export function heedFirstClicks(): () => void {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  let first = { control: null as Element | null, state: '', at: Number.NEGATIVE_INFINITY, x: 0, y: 0 }
  let isSecond = false

  const hasSwitched = (control: Element | null) => control === first.control && stateOf(control) !== first.state
  const isMeant = (event: Event) => {
    const control = controlAt(event)
    return !isSecond || (control === first.control && !hasSwitched(control) && !control?.hasAttribute('data-once'))
  }
  const onPress = (event: PointerEvent) => {
    const { timeStamp: at, clientX: x, clientY: y } = event
    const control = controlAt(event)
    const isNextEntry = control?.className === first.control?.className && !hasSwitched(control)
    const limit = isNextEntry ? NEXT_ENTRY_MS : DOUBLE_CLICK_MS
    isSecond = at - first.at < limit && Math.hypot(x - first.x, y - first.y) <= DOUBLE_CLICK_PX
    if (!isSecond) first = { control, state: stateOf(control), at, x, y }
    else if (!isMeant(event)) event.stopImmediatePropagation()
  }
  const onClick = (event: MouseEvent) => {
    // A key's click has no number.
    if (event.detail < 2 || isMeant(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('pointerdown', onPress, options)
  // Text would be selected by the first of them.
  for (const type of ['mousedown', 'click'] as const) window.addEventListener(type, onClick, options)
  return () => listening.abort()
}

function controlAt({ target }: Event): Element | null {
  return target instanceof Element ? target.closest(CONTROLS) : null
}

/** Most switches say what they would do next, the others whether they are on. */
function stateOf(control: Element | null): string {
  return [control?.ariaLabel, control?.ariaPressed, control?.ariaExpanded].join()
}
