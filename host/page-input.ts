import type { Input } from 'electron'

export const INPUT_BINDING = '__hostInput'

/** What the user did in the page, as far as the application's window would hear of it. */
export type PageInput =
  | { readonly type: 'key'; readonly input: Partial<Input> }
  | { readonly type: 'click' }
  | { readonly type: 'blur' }
  | { readonly type: 'accelerator'; readonly accelerator: string }

/** The script that tells the host of the user's input, and takes the menu's keys away from Chromium. */
export function inputScript(accelerators: readonly string[], platform: string): string {
  const settings = JSON.stringify({ binding: INPUT_BINDING, accelerators, mac: platform === 'darwin' })
  return `if (window === window.top) (${watchInput.toString()})(${settings})`
}

/** Runs in the page, so it uses nothing from outside itself. */
function watchInput(settings: { binding: string; accelerators: readonly string[]; mac: boolean }): void {
  const tell = Reflect.get(window, settings.binding) as (input: PageInput) => void

  const acceleratorOf = ({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) => {
    if (altKey || metaKey !== settings.mac || ctrlKey === settings.mac) return undefined
    const pressed = `CommandOrControl+${shiftKey ? 'Shift+' : ''}${key}`.toLowerCase()
    return settings.accelerators.find((each) => each.toLowerCase() === pressed)
  }

  /** A text field uses the key without saying so to any listener. */
  const deletesText = ({ key, target }: KeyboardEvent) =>
    key === 'Backspace' && (target as Element).matches?.(':read-write')

  /** Listeners added while an event is under way hear it after the page's own. */
  const afterThePage = (event: Event, act: () => void) => {
    const done = new AbortController()
    const path = event.composedPath()
    for (const target of path) {
      const listener = (heard: Event) => {
        if (heard === event && (event.cancelBubble || target === path.at(-1)) && !event.defaultPrevented) act()
      }
      target.addEventListener(event.type, listener, { signal: done.signal })
    }
    setTimeout(() => done.abort())
  }

  const onKey = (event: KeyboardEvent) => {
    if (!event.isTrusted) return
    const { key, code, repeat, shiftKey: shift, ctrlKey: control, altKey: alt, metaKey: meta } = event
    const type = event.type === 'keydown' ? 'keyDown' : 'keyUp'
    tell({ type: 'key', input: { type, key, code, isAutoRepeat: repeat, shift, control, alt, meta } })
    const accelerator = type === 'keyDown' && !deletesText(event) && acceleratorOf(event)
    if (!accelerator) return
    afterThePage(event, () => {
      event.preventDefault()
      tell({ type: 'accelerator', accelerator })
    })
  }
  const onClick = () => tell({ type: 'click' })

  /** The keyboard has gone to another window, or into a mail's frame, which runs no script of its own. */
  const onBlur = () =>
    setTimeout(() => {
      const { activeElement } = document
      if (!document.hasFocus()) tell({ type: 'blur' })
      if (activeElement instanceof HTMLIFrameElement) watch(activeElement.contentDocument?.defaultView)
    })

  const watch = (view: Window | null | undefined) => {
    view?.addEventListener('keydown', onKey, true)
    view?.addEventListener('keyup', onKey, true)
    view?.addEventListener('mousedown', onClick, true)
    view?.addEventListener('blur', onBlur)
  }
  watch(window)
}
