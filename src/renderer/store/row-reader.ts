import { Dexie } from 'dexie'
import type { PelliwickDB } from './database.ts'
import { type FolderPages, folderRowPages, type RowPages } from './row-pages.ts'
import { shareParts } from './share-parts.ts'

// The program of the thread that `rows-from-thread.ts` starts. It answers each order with the next page.

export interface ReaderOrder {
  readonly databaseName: string
  readonly places: readonly FolderPages[]
}

async function* read({ databaseName, places }: ReaderOrder): RowPages {
  // Without a version it takes the database as the page has laid it out.
  const database = await new Dexie(databaseName).open()
  const messages = database.table('messages') as PelliwickDB['messages']
  for (const place of places) yield* folderRowPages({ messages }, place)
}

let pages: RowPages | undefined
addEventListener('message', ({ data }: MessageEvent<ReaderOrder>) => {
  pages ??= read(data)
  pages
    .next()
    .then(({ value }) => postMessage(shareParts(value ?? [])))
    .catch(reportError)
})
