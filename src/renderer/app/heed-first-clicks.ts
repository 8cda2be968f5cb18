const CONTROLS = 'button, a, input, select, [role="button"], [role="menuitem"], [role="option"]'

/** Systems wait about so long for the second click, and allow for a hand that shakes. */
const DOUBLE_CLICK_MS = 500
const DOUBLE_CLICK_PX = 4

/**
 * Many people double-click everything. What the first click has put under the pointer must not take the second one:
 * it would press what nobody has seen yet, such as "Send" on the next draft, or close what has just opened.
 */
export function heedFirstClicks(): () => void {
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  let first = { control: null as Element | null, at: Number.NEGATIVE_INFINITY, x: 0, y: 0 }

  const onPress = (event: PointerEvent) => {
    const { timeStamp: at, clientX: x, clientY: y } = event
    const isSecond = at - first.at < DOUBLE_CLICK_MS && Math.hypot(x - first.x, y - first.y) <= DOUBLE_CLICK_PX
    const control = controlAt(event)
    if (!isSecond) first = { control, at, x, y }
    else if (control !== first.control) event.stopImmediatePropagation()
  }
  const onClick = (event: MouseEvent) => {
    if (event.detail < 2 || controlAt(event) === first.control) return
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
