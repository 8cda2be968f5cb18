import { AppImageUpdater, type AppUpdater, MacUpdater, NsisUpdater } from 'electron-updater'
import type { UpdateDriver, UpdateVersion } from './update-service.ts'

/** The system's own updater, which on macOS has the last word. */
export interface NativeUpdater {
  on(event: 'update-downloaded', listener: () => void): unknown
}

/** Lets the platform's updater work from one feed and tells the service what comes of it. */
export function createUpdaterDriver(
  feedUrl: string,
  platform: NodeJS.Platform,
  nativeUpdater: NativeUpdater
): UpdateDriver {
  const updater = createUpdater(feedUrl, platform)
  updater.logger = null
  updater.autoDownload = false
  updater.autoInstallOnAppQuit = true
  updater.autoRunAppAfterInstall = true
  // Such an installer fetches more code by itself, which nobody checks.
  updater.disableWebInstaller = true

  return {
    async checkForUpdates() {
      // It answers null, and tells nothing, when it takes this build for one that can't be updated.
      const answer = await updater.checkForUpdates()
      if (!answer) throw new Error('This installation of Pelliwick can’t update itself.')
    },
    async downloadUpdate() {
      await updater.downloadUpdate()
    },
    quitAndInstall: () => updater.quitAndInstall(false, true),
    listen(events) {
      updater.on('checking-for-update', () => events.checking())
      updater.on('update-available', (info) => events.available(versionOf(info)))
      updater.on('update-not-available', () => events.notAvailable())
      updater.on('download-progress', (progress) => events.progress(progress))
      updater.on('error', (error) => events.failed(error))
      if (platform !== 'darwin') {
        updater.on('update-downloaded', (info) => events.downloaded(versionOf(info)))
        return
      }
      // The file is there, but only the system's updater can say whether it will do.
      let downloaded: UpdateVersion | null = null
      updater.on('update-downloaded', (info) => {
        downloaded = versionOf(info)
      })
      nativeUpdater.on('update-downloaded', () => {
        if (downloaded) events.downloaded(downloaded)
        downloaded = null
      })
    }
  }
}

function createUpdater(feedUrl: string, platform: NodeJS.Platform): AppUpdater {
  const feed = { provider: 'generic', url: feedUrl } as const
  switch (platform) {
    case 'win32':
      return new NsisUpdater(feed)
    case 'darwin':
      return new MacUpdater(feed)
    default:
      return new AppImageUpdater(feed)
  }
}

function versionOf({ version, releaseDate }: { version: string; releaseDate?: string }): UpdateVersion {
  return { version, ...(releaseDate && { releaseDate }) }
}
