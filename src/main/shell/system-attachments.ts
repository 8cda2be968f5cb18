import { app, BrowserWindow, shell } from 'electron'
import { createAttachmentActions } from './attachment-actions.ts'
import { AttachmentPreviews } from './attachment-previews.ts'
import { askWhereToSave } from './save-dialog.ts'
import { xdgOpen } from './xdg-open.ts'

const previews = new AttachmentPreviews(app.getPath('temp'))

/** Opens and saves attachments with the system's own programs and dialogs. */
export const attachmentActions = createAttachmentActions({
  platform: process.platform,
  previews,
  windowOf: (page) => BrowserWindow.fromWebContents(page),
  openPath: process.platform === 'linux' ? xdgOpen : (path) => shell.openPath(path),
  askWhereToSave
})

/** Removes the copies that were made for opening. */
export const clearAttachmentPreviews = (): Promise<void> => previews.clear()
