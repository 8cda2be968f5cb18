/*
 * Builds the application's window hidden, attaches what governs its closing, menus, reloads and
 * navigation, and only then starts loading the page, so that no event of the load comes before its
 * listener. The caller gets the window while the page is still loading. Bringing a window forward
 * is a separate step, for windows that exist already.
 */
import { join } from 'node:path'
import { app, BrowserWindow } from 'electron'
import { IPC } from '../../bridge/channels.ts'
import { APP_NAME } from '../../shared/product.ts'
import { openExternal } from './external-links.ts'
import { appIconPath } from './identity.ts'
import type { WindowLifecycle } from './lifecycle.ts'
import { installContextMenu, installMenuKey } from './menus.ts'
import { type ReloadGuard, watchRenderer } from './reload-guard.ts'
import type { PageAddress } from './trusted-ipc.ts'
import { themeColors, windowChrome } from './window-chrome.ts'

interface MainWindowOptions {
  readonly page: PageAddress
  /** Never shown: for machines without a display. */
  readonly headless: boolean
  readonly lifecycle: WindowLifecycle
  readonly reloads: ReloadGuard
}

/** Builds, wires and loads the window; every window of the application is made here. */
export function createWindow({ page, headless, lifecycle, reloads }: MainWindowOptions): BrowserWindow {
  const window = new BrowserWindow({
    show: false,
    width: 1440,
    height: 900,
    minWidth: 1080,
    minHeight: 640,
    title: APP_NAME,
    backgroundColor: themeColors('light').color,
    ...windowChrome(process.platform, appIconPath(app)),
    webPreferences: {
      preload: join(import.meta.dirname, '..', 'bridge', 'bridge.cjs'),
      contextIsolation: true,
      sandbox: true,
      nodeIntegration: false,
      webSecurity: true,
      spellcheck: true
    }
  })

  // Waiting for the first drawn frame spares the user an empty window; a headless run never gets
  // this listener.
  if (!headless) window.once('ready-to-show', () => window.show())
  lifecycle.manage(window)
  tellFullScreen(window)
  installMenuKey(window)
  installContextMenu(window, openExternal)
  watchRenderer(window, reloads)
  keepToThePage(window)

  // A failed load is only logged: the window has been handed out by then and stays open.
  void (page.devServer ? window.loadURL(page.devServer) : window.loadURL(page.fileUrl)).catch((error: unknown) =>
    console.error('[app] could not load the page:', error)
  )
  return window
}

/**
 * A destroyed window is passed over, since its methods would throw.
 */
export function bringToFront(window: BrowserWindow): void {
  if (window.isDestroyed()) return
  if (window.isMinimized()) window.restore()
  window.show()
  window.focus()
}

/**
 * Tells changes only; the state at the start is something the page has to ask for.
 */
function tellFullScreen(window: BrowserWindow): void {
  const tell = (fullScreen: boolean) => {
    if (!window.isDestroyed()) window.webContents.send(IPC.systemFullScreenEvent, fullScreen)
  }
  window.on('enter-full-screen', () => tell(true))
  window.on('leave-full-screen', () => tell(false))
}

/** Links leave the window for the user's browser; the window itself never goes anywhere else. */
function keepToThePage({ webContents }: BrowserWindow): void {
  webContents.setWindowOpenHandler(({ url }) => {
    openExternal(url)
    return { action: 'deny' }
  })
  webContents.on('will-navigate', (event) => {
    // A page that reloads itself stays at its address and may pass. `loadURL` doesn't raise this
    // event, so the first load isn't stopped here.
    if (event.url === webContents.getURL()) return
    event.preventDefault()
    openExternal(event.url)
  })
}
