import type { PelliwickDB } from './database.ts'
import type { MessageRow } from './message-row.ts'
import { type FolderPages, folderRowPages, type RowPages } from './row-pages.ts'
import type { ReaderOrder } from './row-reader.ts'

/**
 * All rows of some folders, read by a thread of their own. The browser keeps a raw copy of each row that a thread
 * has read, and lets go of them all at once: after 200,000 that stops the thread for a fifth of a second, repeatedly.
 * Where the thread fails, the page begins again by itself, and some rows come twice.
 */
export async function* rowsFromThread(database: PelliwickDB, places: readonly FolderPages[]): RowPages {
  try {
    yield* askThread({ databaseName: database.name, places })
  } catch (error) {
    console.warn('[live-query] reading without a thread:', error)
    for (const place of places) yield* folderRowPages(database, place)
  }
}

async function* askThread(order: ReaderOrder): RowPages {
  const thread = new Worker(new URL('./row-reader.ts', import.meta.url), { type: 'module' })
  const nextPage = () =>
    new Promise<readonly MessageRow[]>((resolve, reject) => {
      thread.onmessage = ({ data }) => resolve(data)
      thread.onerror = (event) => {
        event.preventDefault()
        reject(new Error(event.message))
      }
      thread.postMessage(order)
    })
  try {
    for (let rows = await nextPage(); rows.length > 0; rows = await nextPage()) yield rows
  } finally {
    thread.terminate()
  }
}
