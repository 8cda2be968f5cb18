import { join } from 'node:path'
import { app, type BrowserWindow, dialog, type SaveDialogOptions } from 'electron'
import { fitFilename } from './fit-filename.ts'

/** Asks for a place, proposing the user's Downloads folder; null when the user thinks better of it. */
export async function askWhereToSave(window: BrowserWindow | null, filename: string): Promise<string | null> {
  const options: SaveDialogOptions = {
    defaultPath: join(app.getPath('downloads'), fitFilename(filename, process.platform)),
    // Linux without a desktop portal replaces a file without a word otherwise.
    properties: ['showOverwriteConfirmation']
  }
  const { canceled, filePath } = await (window
    ? dialog.showSaveDialog(window, options)
    : dialog.showSaveDialog(options))
  return canceled || !filePath ? null : filePath
}
