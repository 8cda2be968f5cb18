import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { DownloadItem } from 'electron'
import { app } from './app.ts'
import { dialog } from './dialog.ts'

const MAX_REDIRECTS = 20

type HostItem = Pick<DownloadItem, 'getURL' | 'getURLChain' | 'setSavePath'>

/**
 * Downloads as the platform does: it is announced only after all redirects, under its last address, and the user
 * is asked for a place unless the application names one. Blob addresses, which only the page can read, are beyond it.
 */
export async function download(url: string, announce: (item: HostItem) => void): Promise<void> {
  const chain = [url]
  let last = url
  let response = await fetch(last, { redirect: 'manual' })
  while (response.headers.has('location') && response.status >= 300 && chain.length <= MAX_REDIRECTS) {
    await response.body?.cancel()
    last = new URL(response.headers.get('location') ?? '', last).href
    chain.push(last)
    response = await fetch(last, { redirect: 'manual' })
  }
  if (!response.ok) throw new Error(`The server answered ${response.status}.`)

  let path = ''
  announce({ getURL: () => last, getURLChain: () => chain, setSavePath: (chosen) => (path = chosen) })
  path ||= (await dialog.showSaveDialog({ defaultPath: join(app.getPath('downloads'), 'download') })).filePath
  if (path) await writeFile(path, Buffer.from(await response.arrayBuffer()))
}
