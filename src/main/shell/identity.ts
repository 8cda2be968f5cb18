import { join } from 'node:path'
import type { App } from 'electron'

/** The installer gives the program's shortcuts the same id. */
export const APP_USER_MODEL_ID = 'example.pelliwick.desktop'

/** On Linux an unpackaged build has a desktop entry of its own, apart from an installed Pelliwick. */
export const DEV_DESKTOP_NAME = 'example.pelliwick.dev.desktop'

/** What Windows groups the program's windows and notices by. */
export function appUserModelId(packaged: boolean, execPath: string): string {
  return packaged ? APP_USER_MODEL_ID : execPath
}

function windowIconPath(options: {
  readonly packaged: boolean
  readonly resourcesPath: string
  readonly appPath: string
}): string {
  return options.packaged ? join(options.resourcesPath, 'app-icon.png') : join(options.appPath, 'build', 'icon.png')
}

export function appIconPath(app: App): string {
  return windowIconPath({
    packaged: app.isPackaged,
    resourcesPath: process.resourcesPath,
    appPath: app.getAppPath()
  })
}
