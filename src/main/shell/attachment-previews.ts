import { lstat, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fitFilename, fitFilenameInPath } from './fit-filename.ts'

const FOLDER_NAME = 'Pelliwick Attachments'
const OWNER_ONLY_FOLDER = 0o700
const OWNER_ONLY_FILE = 0o600
const OPEN_TO_OTHERS = 0o077

/** Its name is already safe to write. */
interface PreviewedFile {
  readonly filename: string
  readonly content: Uint8Array
}

/**
 * The copies that other programs open. They stay while the application runs, since nobody tells when a
 * program is done with its file, and go at the next start and at every quit.
 */
export class AttachmentPreviews {
  private readonly platform: NodeJS.Platform
  private readonly folders: readonly string[]
  private readonly userId: number | undefined
  private clearing: Promise<void> = Promise.resolve()

  constructor(temporaryFolder: string, platform = process.platform, userId = process.getuid?.()) {
    this.platform = platform
    this.userId = userId
    const folder = join(temporaryFolder, FOLDER_NAME)
    // The temporary folder may be everyone's, and the first name another user's.
    this.folders = userId === undefined ? [folder] : [folder, `${folder}-${userId}`]
  }

  /** Each copy gets a folder of its own, so that the same name can be open twice. */
  async writeTempCopy({ filename, content }: PreviewedFile): Promise<string> {
    await this.clearing
    const folder = await mkdtemp(join(await this.privateFolder(), 'open-'))
    const name = this.platform === 'win32' ? fitFilenameInPath(folder, filename) : fitFilename(filename, this.platform)
    const path = join(folder, name)
    await writeFile(path, content, { mode: OWNER_ONLY_FILE, flag: 'wx' })
    return path
  }

  clear(): Promise<void> {
    this.clearing = this.removeOwnFolders().catch((error: unknown) =>
      console.warn('[app] could not remove old attachment previews:', error)
    )
    return this.clearing
  }

  private async removeOwnFolders(): Promise<void> {
    for (const folder of this.folders) {
      if (await this.isPrivate(folder)) await rm(folder, { recursive: true, force: true })
    }
  }

  private async privateFolder(): Promise<string> {
    let cause: unknown
    for (const folder of this.folders) {
      await mkdir(folder, { recursive: true, mode: OWNER_ONLY_FOLDER }).catch((error: unknown) => {
        cause = error
      })
      if (await this.isPrivate(folder)) return folder
    }
    throw new Error('There is no private folder for attachment previews.', { cause })
  }

  /** Whoever can write to the folder could swap a file before it opens. Windows gives each user a temporary folder. */
  private async isPrivate(folder: string): Promise<boolean> {
    const stats = await lstat(folder).catch(() => null)
    if (!stats?.isDirectory()) return false
    return this.userId === undefined || (stats.uid === this.userId && (stats.mode & OPEN_TO_OTHERS) === 0)
  }
}
