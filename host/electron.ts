import { EventEmitter } from 'node:events'
import { existsSync } from 'node:fs'
import { app } from './app.ts'
import { clipboard, Notification, shell } from './desktop.ts'
import { dialog } from './dialog.ts'
import { ipcMain } from './ipc.ts'
import { safeStorage } from './keyring.ts'
import { Menu } from './menu.ts'
import { net } from './net.ts'
import { defaultSession, protocol } from './session.ts'
import { BrowserWindow } from './window.ts'

/**
 * What the application gets from `require('electron')` here: the part of the platform's interface that it
 * uses. Left out, as a Chromium window has none of it: native menus and dialogs, the window-control
 * overlay, full screen, the dock and Quick Look.
 */
export const electron = {
  app,
  autoUpdater: new EventEmitter(),
  BrowserWindow,
  clipboard,
  dialog,
  ipcMain,
  Menu,
  net,
  Notification,
  protocol,
  safeStorage,
  shell,
  powerMonitor: new EventEmitter(),
  nativeTheme: { themeSource: 'system' },
  nativeImage: { createFromPath: (path: string) => ({ isEmpty: () => !existsSync(path) }) },
  session: { defaultSession, fromPartition: () => defaultSession }
}
