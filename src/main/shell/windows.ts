import { BrowserWindow } from 'electron'
import { IPC, type PushChannel, type Pushes } from '../../bridge/channels.ts'
import type { AppCommand } from '../../bridge/system.ts'
import { bringToFront } from './main-window.ts'

/** Finds the window that something concerns, and makes one where there is none. */
export interface AppWindows {
  showMainWindow(): void
  /** Gives a command to the window that should act on it and brings that window forward. */
  deliverCommand(command: AppCommand): void
  /** Gives a command to a loaded window without disturbing the user; without one it is dropped. */
  sendInBackground(command: AppCommand): void
}

/** `onWanted` is called whenever a window is to come forward. */
export function createAppWindows(
  createWindow: () => BrowserWindow,
  headless: boolean,
  onWanted: () => void
): AppWindows {
  return {
    showMainWindow() {
      onWanted()
      const window = BrowserWindow.getAllWindows()[0] ?? createWindow()
      if (!headless) bringToFront(window)
    },
    deliverCommand(command) {
      onWanted()
      const existing = BrowserWindow.getFocusedWindow() ?? BrowserWindow.getAllWindows()[0]
      const window = existing ?? createWindow()
      if (existing) bringToFront(existing)
      const send = () => {
        if (!window.isDestroyed()) window.webContents.send(IPC.systemCommand, command)
      }
      // The main frame only: a mail's slow images must not hold up a menu command.
      if (window.webContents.isLoadingMainFrame()) window.webContents.once('did-finish-load', send)
      else send()
    },
    sendInBackground(command) {
      const window = BrowserWindow.getAllWindows()[0]
      if (!window || window.isDestroyed() || window.webContents.isLoadingMainFrame()) return
      window.webContents.send(IPC.systemCommand, command)
    }
  }
}

/** Tells every open window; one that opens later asks for the present state itself. */
export function sendToAllWindows<Channel extends PushChannel>(channel: Channel, payload: Pushes[Channel]): void {
  for (const window of BrowserWindow.getAllWindows()) {
    if (!window.isDestroyed()) window.webContents.send(channel, payload)
  }
}
