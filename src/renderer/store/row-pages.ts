import { Dexie, type IndexableTypePart } from 'dexie'
import type { PelliwickDB } from './database.ts'
import type { MessageRow } from './message-row.ts'
import { slicesOf } from './slices.ts'

// Many rows, a few at a time. No row comes twice and no page is empty. Each page is a read of its own, so the
// window draws in between, and the next is asked for before one is handed out, so the database never idles.
// Whoever pauses within a page takes `scheduler.yield()`: a hidden window's timers are
// held back.

/** So many rows are read in one go that the window never waits noticeably for them. */
const ROWS_AT_ONCE = 500

export type RowPages = AsyncGenerator<readonly MessageRow[], void>

export interface FolderPages {
  readonly accountId: string
  readonly folder: string
  /** The earliest date that counts. */
  readonly since?: number
}

/** Every message of every account, by id. */
export async function* allRowPages(database: PelliwickDB, pageSize = ROWS_AT_ONCE): RowPages {
  const read = (after: string) => ahead(database.messages.where('id').above(after).limit(pageSize).toArray())
  for (let next = read(''); ; ) {
    const rows = await next
    const last = rows[pageSize - 1]
    if (last) next = read(last.id)
    if (rows.length > 0) yield rows
    if (!last) return
  }
}

/** One folder's messages, the oldest first. */
export async function* folderRowPages(
  database: Pick<PelliwickDB, 'messages'>,
  { accountId, folder, since }: FolderPages,
  pageSize = ROWS_AT_ONCE
): RowPages {
  const byDate = () => database.messages.where('[accountId+folder+date]')
  const read = (date: IndexableTypePart, inclusive: boolean): Promise<readonly MessageRow[]> =>
    ahead(
      byDate()
        .between([accountId, folder, date], [accountId, folder, Dexie.maxKey], inclusive, true)
        .limit(pageSize)
        .toArray()
    )
  for (let next = read(since ?? Dexie.minKey, true); ; ) {
    const rows = await next
    const last = rows[pageSize - 1]
    if (!last) {
      if (rows.length > 0) yield rows
      return
    }
    // The page may end amid the rows of one date: the next begins with all of them.
    const earlier = rows.filter(({ date }) => date < last.date)
    next = read(last.date, earlier.length > 0)
    if (earlier.length > 0) {
      yield earlier
      continue
    }
    for (const ids of slicesOf(await byDate().equals([accountId, folder, last.date]).primaryKeys(), pageSize)) {
      const ofOneDate = (await database.messages.bulkGet(ids)).filter((row) => row !== undefined)
      if (ofOneDate.length > 0) yield ofOneDate
    }
  }
}

/** A read that nobody may come to wait for. Whoever does still gets its failure. */
function ahead<Result>(read: Promise<Result>): Promise<Result> {
  read.catch(() => {})
  return read
}
