import type { BrowserWindow, Input } from 'electron'

type KeyInput = Pick<Input, 'type' | 'key' | 'isAutoRepeat' | 'shift' | 'control' | 'meta'>

/**
 * Tells when Alt was pressed and released with nothing in between. Windows and Linux then show a window's menu
 * bar, but one without a frame has none to show.
 */
export function onAltAlone(window: BrowserWindow, openMenu: () => void): void {
  let alone = false
  const interrupt = () => {
    alone = false
  }
  window.webContents.on('before-input-event', (_event, input) => {
    if (!isPlainAlt(input)) interrupt()
    else if (input.type === 'keyUp') {
      if (alone) openMenu()
      interrupt()
    } else if (!input.isAutoRepeat) alone = true
  })
  window.webContents.on('before-mouse-event', (_event, { type }) => {
    if (type === 'mouseDown' || type === 'mouseWheel') interrupt()
  })
  window.on('blur', interrupt)
  // Alt and a drag move the window on many Linux desktops, and the page never sees that click.
  window.on('move', interrupt)
}

/** AltGr has a name of its own, or on Windows comes with Control; Alt and Shift change the keyboard's layout. */
function isPlainAlt({ key, shift, control, meta }: KeyInput): boolean {
  return key === 'Alt' && !shift && !control && !meta
}
