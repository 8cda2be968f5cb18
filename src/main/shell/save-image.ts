import type { BrowserWindow, Session } from 'electron'
import { imageFilename } from './image-filename.ts'
import { askWhereToSave } from './save-dialog.ts'

/** Where the user wants an image, by its address, until its download starts. */
const chosenPaths = new Map<string, string>()
const watchedProfiles = new WeakSet<Session>()

/** Asks where to, then lets the page's own profile download the image: it also knows data and blob addresses. */
export async function saveImage(window: BrowserWindow, url: string): Promise<void> {
  try {
    const path = await askWhereToSave(window, imageFilename(url))
    if (path === null || window.isDestroyed()) return
    chosenPaths.set(url, path)
    window.webContents.downloadURL(url)
  } catch (error) {
    console.error('[app] could not save the image:', error)
  }
}

/** Gives a download the place that was chosen for it; others go their usual way. */
export function watchDownloads(profile: Session): void {
  if (watchedProfiles.has(profile)) return
  watchedProfiles.add(profile)
  profile.on('will-download', (_event, item) => {
    // The item's own address is where the redirects ended.
    const [url = ''] = item.getURLChain()
    const path = chosenPaths.get(url)
    if (path === undefined) return
    chosenPaths.delete(url)
    item.setSavePath(path)
  })
}
