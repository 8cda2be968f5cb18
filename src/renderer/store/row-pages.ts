import { Dexie } from 'dexie'
import type { PelliwickDB } from './database.ts'
import type { MessageRow } from './message-row.ts'
import { slicesOf } from './slices.ts'

// Many rows, a few at a time. No row comes twice and no page is empty. Each page is a read of its own, so the
// window draws in between. Whoever pauses within a page takes `scheduler.yield()`: a hidden window's timers are
// held back.

/** So many rows are read in one go that the window never waits noticeably for them. */
const ROWS_AT_ONCE = 500

type RowPages = AsyncGenerator<readonly MessageRow[], void>

interface FolderPages {
  readonly accountId: string
  readonly folder: string
  /** The earliest date that counts. */
  readonly since?: number
}

/** Every message of every account, by id. */
export async function* allRowPages(database: PelliwickDB, pageSize = ROWS_AT_ONCE): RowPages {
  for (let after = ''; ; ) {
    const rows = await database.messages.where('id').above(after).limit(pageSize).toArray()
    const last = rows.at(-1)
    if (!last) return
    yield rows
    if (rows.length < pageSize) return
    after = last.id
  }
}

/** One folder's messages, the oldest first. */
export async function* folderRowPages(
  database: PelliwickDB,
  { accountId, folder, since }: FolderPages,
  pageSize = ROWS_AT_ONCE
): RowPages {
  const byDate = () => database.messages.where('[accountId+folder+date]')
  for (let after: number | undefined; ; ) {
    const from = [accountId, folder, after ?? since ?? Dexie.minKey]
    const rows: readonly MessageRow[] = await byDate()
      .between(from, [accountId, folder, Dexie.maxKey], after === undefined, true)
      .limit(pageSize)
      .toArray()
    const last = rows.at(-1)
    if (!last) return
    yield rows
    if (rows.length < pageSize) return

    // The page may have ended amid rows of one date, which the index orders by id.
    const ofLastDate = await byDate().equals([accountId, folder, last.date]).primaryKeys()
    const remaining = ofLastDate.filter((id) => id > last.id)
    for (const ids of slicesOf(remaining, pageSize)) {
      const rest = (await database.messages.bulkGet(ids)).filter((row) => row !== undefined)
      if (rest.length > 0) yield rest
    }
    after = last.date
  }
}
