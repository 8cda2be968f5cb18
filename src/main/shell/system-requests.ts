import { app, BrowserWindow, Notification, nativeTheme, shell } from 'electron'
import { IPC } from '../../bridge/channels.ts'
import { isSafeExternalUrl } from './external-links.ts'
import { appIconPath } from './identity.ts'
import { createMailNotifier } from './mail-notifier.ts'
import type { TrustedIpc } from './trusted-ipc.ts'
import { themeColors } from './window-chrome.ts'
import type { AppWindows } from './windows.ts'

/** What the page asks of the system itself. */
export function registerSystemIpc(ipc: TrustedIpc, windows: AppWindows): void {
  ipc.handle(IPC.systemOpenExternal, async (_event, url) => {
    if (!isSafeExternalUrl(url)) throw new Error('Only web and mailto links can be opened.')
    await shell.openExternal(url)
  })

  ipc.handle(IPC.systemIsFullScreen, ({ sender }) => BrowserWindow.fromWebContents(sender)?.isFullScreen() ?? false)

  ipc.handle(IPC.systemSetTheme, ({ sender }, theme) => {
    if (theme !== 'light' && theme !== 'dark') throw new Error('Invalid theme.')
    nativeTheme.themeSource = theme
    const window = BrowserWindow.fromWebContents(sender)
    if (!window) return
    const colors = themeColors(theme)
    window.setBackgroundColor(colors.color)
    if (process.platform !== 'darwin') window.setTitleBarOverlay({ ...colors })
  })
  const notifier = createMailNotifier({
    platform: process.platform,
    isSupported: () => Notification.isSupported(),
    // The other systems show the program's own icon by themselves.
    create: (text) => new Notification({ ...text, ...(process.platform === 'linux' && { icon: appIconPath(app) }) }),
    showWindow: windows.showMainWindow,
    send: windows.deliverCommand
  })
  ipc.handle(IPC.systemNotify, (_event, notification) => notifier.notify(notification))
}
