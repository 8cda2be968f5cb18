import { db } from '../../store/database.ts'
import { folderKey } from '../../store/mail-identity.ts'
import type { MessageRow } from '../../store/message-row.ts'
import { folderRowPages } from '../../store/row-pages.ts'

type Folder = Parameters<typeof folderRowPages>[1]
type Pages = readonly (readonly MessageRow[])[]

/** For each folder, the read under way that reaches back the furthest. */
const reading = new Map<string, { readonly since: number; readonly pages: Promise<Pages> }>()

/**
 * At least the rows that were asked for, some of them perhaps twice. Reading costs far more than judging, so
 * searches that run at once share it: each reads only the dates that no other is reading.
 */
export async function readFolder(folder: Folder): Promise<Pages> {
  const key = folderKey(folder.accountId, folder.folder)
  const since = folder.since ?? -Infinity
  const running = reading.get(key)
  if (running && running.since <= since) return running.pages

  const parts = [readUntil(folder, running?.since ?? Infinity), running?.pages ?? []]
  const read = { since, pages: Promise.all(parts).then((both) => both.flat()) }
  reading.set(key, read)
  try {
    return await read.pages
  } finally {
    if (reading.get(key) === read) reading.delete(key)
  }
}

async function readUntil(folder: Folder, until: number): Promise<Pages> {
  const pages: (readonly MessageRow[])[] = []
  for await (const page of folderRowPages(db, folder)) {
    pages.push(page)
    if (page.some(({ date }) => date >= until)) break
  }
  return pages
}
