import { execFile } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { existsSync } from 'node:fs'
import { app } from './app.ts'
import { ipcMain } from './ipc.ts'
import { safeStorage } from './keyring.ts'
import { BrowserWindow } from './window.ts'

/** Opens a file or address with the desktop's own program. */
function openWithSystem(target: string): Promise<string> {
  const [program, ...args] =
    process.platform === 'darwin'
      ? ['open', target]
      : process.platform === 'win32'
        ? ['rundll32', 'url.dll,FileProtocolHandler', target]
        : ['xdg-open', target]
  return new Promise((resolve) => {
    execFile(program as string, args, (error) => resolve(error ? error.message : ''))
  })
}

/**
 * What the application gets from `require('electron')` here: the part of the platform's interface that it
 * uses. Left out, as a Chromium window has none of it: native menus, the window-control overlay, full
 * screen, the dock and Quick Look.
 */
export const electron = {
  app,
  BrowserWindow,
  ipcMain,
  safeStorage,
  powerMonitor: new EventEmitter(),
  nativeTheme: { themeSource: 'system' },
  nativeImage: { createFromPath: (path: string) => ({ isEmpty: () => !existsSync(path) }) },
  session: { defaultSession: { setPermissionRequestHandler() {}, setPermissionCheckHandler() {} } },
  shell: {
    async openExternal(url: string): Promise<void> {
      const failure = await openWithSystem(url)
      if (failure) throw new Error(failure)
    },
    openPath: openWithSystem
  }
}
