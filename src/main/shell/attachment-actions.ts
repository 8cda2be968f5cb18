import { chmod, writeFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { BrowserWindow } from 'electron'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import type { AttachmentActions } from '../mail/mail-transport.ts'
import type { AttachmentPreviews } from './attachment-previews.ts'
import type { RequestSender } from './trusted-ipc.ts'

/** Documents, pictures, sound and film: what opens in a program that only shows it. */
const OPENABLE_TYPES: ReadonlySet<string> = new Set(
  [
    '.pdf',
    '.png .jpg .jpeg .gif .webp .heic .bmp .tif .tiff',
    '.txt .csv .md .rtf',
    '.doc .docx .xls .xlsx .ppt .pptx .odt .ods .odp',
    '.key .pages .numbers',
    '.mp3 .m4a .wav .mp4 .mov'
  ].flatMap((types) => types.split(' '))
)

/** The copy goes at the end: a program that would save changes into it has to ask for another place. */
const READ_ONLY = 0o400

interface Collaborators<Window> {
  readonly platform: NodeJS.Platform
  readonly previews: Pick<AttachmentPreviews, 'writeTempCopy'>
  readonly windowOf: (page: RequestSender['sender']) => Window | null
  /** Opens a file with the system's program for it; answers what went wrong, or nothing. */
  readonly openPath: (path: string) => Promise<string>
  readonly askWhereToSave: (window: Window | null, filename: string) => Promise<string | null>
}

/** What the user can do with an attachment once it has been fetched. */
export function createAttachmentActions<Window extends Pick<BrowserWindow, 'previewFile'>>(
  system: Collaborators<Window>
): AttachmentActions {
  return {
    async preview(file, page) {
      const window = system.windowOf(page)
      if (system.platform === 'darwin' && window) {
        // Quick Look shows any file and runs none.
        window.previewFile(await system.previews.writeTempCopy(file), file.filename)
        return
      }
      if (!OPENABLE_TYPES.has(extname(file.filename).toLowerCase())) {
        throw new UserFacingError('This type of file can’t be previewed. Save it instead.')
      }
      const copy = await system.previews.writeTempCopy(file)
      await markAsFromInternet(copy, system.platform)
      await chmod(copy, READ_ONLY)
      const failure = await system.openPath(copy)
      if (failure) {
        throw new UserFacingError('No app on this computer can open this file. Save it instead.', { cause: failure })
      }
    },

    async save(file, page) {
      const path = await system.askWhereToSave(system.windowOf(page), file.filename)
      if (path === null) return null
      try {
        await writeFile(path, file.content)
      } catch (cause) {
        throw new UserFacingError('The file could not be saved there. Choose another folder.', { cause })
      }
      await markAsFromInternet(path, system.platform)
      return path
    }
  }
}

/**
 * Windows checks marked programs and holds back the macros of marked documents. Not every file system has room for
 * the mark. macOS marks all that the installed program writes (`LSFileQuarantineEnabled`).
 */
async function markAsFromInternet(path: string, platform: NodeJS.Platform): Promise<void> {
  if (platform !== 'win32') return
  await writeFile(`${path}:Zone.Identifier`, '[ZoneTransfer]\r\nZoneId=3\r\n').catch(() => {})
}
