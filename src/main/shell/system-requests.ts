import { BrowserWindow, nativeTheme, shell } from 'electron'
import { IPC } from '../../bridge/channels.ts'
import { isSafeExternalUrl } from './external-links.ts'
import type { TrustedIpc } from './trusted-ipc.ts'
import { themeColors } from './window-chrome.ts'

/** What the page asks of the system itself. */
export function registerSystemIpc(ipc: TrustedIpc): void {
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
}
