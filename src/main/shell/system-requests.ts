/*
 * Answers what the page asks of the system, from opening links to showing notifications. Each
 * channel is registered together with the rule for its arguments, and a handler that needs a
 * window finds it through the page that asked. Notifications also reach back through the
 * application's windows, to show one or to give it a command.
 */
import { statfs } from 'node:fs/promises'
import { app, BrowserWindow, type GPUFeatureStatus, Notification, nativeTheme, shell } from 'electron'
import { z } from 'zod'
import { IPC } from '../../bridge/channels.ts'
import { CHECKED_BY_SERVICE, NO_ARGUMENTS, oneArgument } from '../requests/arguments.ts'
import { isSafeExternalUrl, MAX_EXTERNAL_URL_CHARS } from './external-links.ts'
import { appIconPath } from './identity.ts'
import { createMailNotifier } from './mail-notifier.ts'
import { register } from './register-request.ts'
import type { TrustedIpc } from './trusted-ipc.ts'
import { userDataPath } from './user-data.ts'
import { themeColors } from './window-chrome.ts'
import type { AppWindows } from './windows.ts'

/**
 * The message is chosen after the check has failed, so the length only decides the wording;
 * anything that isn't a string gets the second one.
 */
const linkSchema = z.custom<string>(isSafeExternalUrl, {
  error: ({ input }) =>
    typeof input === 'string' && input.length > MAX_EXTERNAL_URL_CHARS
      ? 'This link is too long to be opened.'
      : 'Only web and mailto links can be opened.'
})
const themeSchema = z.enum(['light', 'dark'], 'Invalid theme.')

/** What the page asks of the system itself. */
export function registerSystemIpc(ipc: TrustedIpc, windows: AppWindows): void {
  register(ipc, IPC.systemOpenExternal, oneArgument(linkSchema), ([url]) => shell.openExternal(url))

  register(ipc, IPC.systemIsFullScreen, NO_ARGUMENTS, (_args, page) => {
    return BrowserWindow.fromWebContents(page)?.isFullScreen() ?? false
  })

  register(ipc, IPC.systemFreeSpace, NO_ARGUMENTS, async () => {
    // `bavail` leaves out blocks reserved for the superuser. Times the block size it gives bytes:
    // 1000 blocks of 4096 are 4 096 000.
    const { bavail, bsize } = await statfs(userDataPath('.'))
    return bavail * bsize
  })

  register(ipc, IPC.systemHasGpuCompositing, NO_ARGUMENTS, () => {
    // Until the GPU process has reported, the status is empty.
    const status: Partial<GPUFeatureStatus> = app.getGPUFeatureStatus()
    // A status not yet reported counts as no, so a later question may get another answer.
    return status.gpu_compositing?.startsWith('enabled') ?? false
  })

  register(ipc, IPC.systemSetTheme, oneArgument(themeSchema), ([theme], page) => {
    // Holds for the whole application, native menus and dialogs included; the colours below go to
    // the asking window alone.
    nativeTheme.themeSource = theme
    const window = BrowserWindow.fromWebContents(page)
    if (!window) return
    const colors = themeColors(theme)
    window.setBackgroundColor(colors.color)
    // Only the other systems' windows are created with an overlay to colour.
    if (process.platform !== 'darwin') window.setTitleBarOverlay({ ...colors })
  })
  // Made once, outside the handler, so all requests share one notifier.
  const notifier = createMailNotifier({
    platform: process.platform,
    isSupported: () => Notification.isSupported(),
    // The other systems show the program's own icon by themselves.
    create: (text) => new Notification({ ...text, ...(process.platform === 'linux' && { icon: appIconPath(app) }) }),
    showWindow: windows.showMainWindow,
    send: windows.deliverCommand
  })
  register(ipc, IPC.systemNotify, CHECKED_BY_SERVICE, ([notification]) => notifier.notify(notification))
}
