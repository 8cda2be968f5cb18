const CONTROLS = 'button, a, input, select, [role="button"], [role="menuitem"], [role="option"]'

/** Hardly a double click takes longer, while whoever clears a list with the mouse takes longer for each mail. */
const DOUBLE_CLICK_MS = 300
/** Nobody clears a list with anything but buttons, or begins so soon to write where one has just been. */
const SLOW_DOUBLE_CLICK_MS = 500
/** A hand may shake. */
const DOUBLE_CLICK_PX = 4

/**
 * Many people double-click everything. What the first click has put under the pointer must not take the second one:
 * it would press what nobody has seen yet, such as "Send" on the next draft, or close what has just opened. Nor must a
 * control with `data-once`, which by then acts on the next mail or opens a second window.
 */
export function heedFirstClicks(): () => void {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  let first = { control: null as Element | null, at: Number.NEGATIVE_INFINITY, x: 0, y: 0 }
  let isSecond = false

  const isMeant = (event: Event) => {
    const control = controlAt(event)
    return !isSecond || (control === first.control && !control?.hasAttribute('data-once'))
  }
  const onPress = (event: PointerEvent) => {
    const { timeStamp: at, clientX: x, clientY: y } = event
    const limit = controlAt(event)?.matches(':not(input)') ? DOUBLE_CLICK_MS : SLOW_DOUBLE_CLICK_MS
    isSecond = at - first.at < limit && Math.hypot(x - first.x, y - first.y) <= DOUBLE_CLICK_PX
    if (!isSecond) first = { control: controlAt(event), at, x, y }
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
