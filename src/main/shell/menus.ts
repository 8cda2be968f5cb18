import { app, type BrowserWindow, clipboard, Menu, shell } from 'electron'
import type { AppCommand } from '../../bridge/system.ts'
import { APP_WEBSITE } from '../../shared/product.ts'
import { appMenuTemplate } from './app-menu.ts'
import { contextMenuTemplate } from './context-menu-template.ts'
import { onAltAlone } from './menu-key.ts'
import { saveImage, watchDownloads } from './save-image.ts'

/** Sets the menu bar; `send` delivers what its items say to the page. */
export function installApplicationMenu(send: (command: AppCommand) => void): void {
  const template = appMenuTemplate({
    platform: process.platform,
    packaged: app.isPackaged,
    appName: app.name,
    send,
    openWebsite: () => void shell.openExternal(APP_WEBSITE).catch(() => {})
  })
  Menu.setApplicationMenu(Menu.buildFromTemplate(template))
}

/** Lets Alt open the menus where no menu bar is drawn; macOS has its own at the top of the screen. */
export function installMenuKey(window: BrowserWindow): void {
  if (process.platform === 'darwin') return
  onAltAlone(window, () => Menu.getApplicationMenu()?.popup({ window, x: 0, y: 0, sourceType: 'keyboard' }))
}

/** Answers right-clicks in the window's page. */
export function installContextMenu(window: BrowserWindow, openExternal: (url: string) => void): void {
  const { webContents } = window
  watchDownloads(webContents.session)
  webContents.on('context-menu', (_event, params) => {
    const template = contextMenuTemplate(params, {
      replaceMisspelling: (word) => webContents.replaceMisspelling(word),
      addToDictionary: (word) => webContents.session.addWordToSpellCheckerDictionary(word),
      openLink: openExternal,
      copyText: (text) => void clipboard.writeText(text),
      copyImageAt: (x, y) => webContents.copyImageAt(x, y),
      saveImage: (url) => void saveImage(window, url)
    })
    if (template.length === 0) return
    Menu.buildFromTemplate(template).popup({ window, ...(params.frame && { frame: params.frame }) })
  })
}
