import { join } from 'node:path'
import { app, type BrowserWindow, dialog } from 'electron'
import { fitFilename } from './fit-filename.ts'

/** Asks for a place, proposing the user's Downloads folder; null when the user thinks better of it. */
export async function askWhereToSave(window: BrowserWindow | null, filename: string): Promise<string | null> {
  const options = { defaultPath: join(app.getPath('downloads'), fitFilename(filename, process.platform)) }
  const { canceled, filePath } = await (window
    ? dialog.showSaveDialog(window, options)
    : dialog.showSaveDialog(options))
  return canceled || !filePath ? null : filePath
}
