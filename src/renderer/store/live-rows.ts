import { Dexie } from 'dexie'
import type { PelliwickDB } from './database.ts'
import { listOrder } from './list-order.ts'
import type { MessageRow } from './message-row.ts'
import type { RowChanges } from './row-changes.ts'

/** A folder of one account, or of every account that has one of that name. */
export interface RowSource {
  readonly folder: string
  readonly accountId?: string
}

export interface LiveRowsSnapshot {
  /** In the order of lists. */
  readonly rows: readonly MessageRow[]
  /** Only the newest are there until the rest has been read. */
  readonly complete: boolean
}

/** Enough for the first screen. */
const FIRST_ROWS = 100
/** So many rows are read in one go that the window never waits noticeably for them. */
const ROWS_AT_ONCE = 500

/**
 * The rows of some folders, read once and then kept in memory: a change costs what changed, not the whole
 * table. The first rows come by index, the rest follows in small steps.
 */
export class LiveRows {
  private readonly database: PelliwickDB
  private readonly sources: readonly RowSource[]
  private readonly listeners = new Set<() => void>()
  private stopFollowing: (() => void) | null = null
  private snapshot: LiveRowsSnapshot | undefined
  /** What has changed since the snapshot was made; null for a row that is no longer ours. */
  private changed = new Map<string, MessageRow | null>()
  private waiting = false
  private opening = 0

  constructor(database: PelliwickDB, sources: readonly RowSource[]) {
    this.database = database
    this.sources = sources
  }

  /** Nothing before the first rows are there. */
  readonly getSnapshot = (): LiveRowsSnapshot | undefined => this.snapshot

  /** The first listener opens the set. It stays open while anyone listens. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    if (!this.stopFollowing) this.open()
    return () => {
      this.listeners.delete(listener)
      // A component that is drawn anew subscribes again in the same breath.
      setTimeout(() => {
        if (this.listeners.size === 0) this.close()
      })
    }
  }

  private open(): void {
    this.stopFollowing = this.database.onRowsChanged((changes) => this.follow(changes))
    this.opening++
    const opening = this.opening
    this.load(opening).catch((error: unknown) => console.error('[live-query]', error))
  }

  private close(): void {
    this.stopFollowing?.()
    this.stopFollowing = null
    this.opening++
    this.snapshot = undefined
    this.changed = new Map()
  }

  private async load(opening: number): Promise<void> {
    const current = () => this.opening === opening
    const loaded = new Map<string, MessageRow>()
    const take = (rows: readonly MessageRow[]) => {
      for (const row of rows) if (this.includes(row)) loaded.set(row.id, row)
    }

    take(await this.database.messages.where('pinnedAt').above(0).toArray())
    const folders = [...new Set(this.sources.map(({ folder }) => folder))]
    for (const folder of folders) take(await this.newest(folder))
    if (!current()) return
    this.publish([...loaded.values()], false)

    for (const folder of folders) {
      for await (const rows of this.pages(folder)) {
        if (!current()) return
        take(rows)
      }
    }
    if (current()) this.publish([...loaded.values()], true)
  }

  private newest(folder: string): Promise<readonly MessageRow[]> {
    return this.database.messages
      .where('[folder+date]')
      .between([folder, Dexie.minKey], [folder, Dexie.maxKey])
      .reverse()
      .filter((row) => this.includes(row))
      .limit(FIRST_ROWS)
      .toArray()
  }

  private async *pages(folder: string): AsyncGenerator<readonly MessageRow[]> {
    let from: number | typeof Dexie.minKey = Dexie.minKey
    let size = ROWS_AT_ONCE
    for (;;) {
      const rows: readonly MessageRow[] = await this.database.messages
        .where('[folder+date]')
        .between([folder, from], [folder, Dexie.maxKey], true, true)
        .limit(size)
        .toArray()
      yield rows
      const last = rows.at(-1)
      if (!last || rows.length < size) return
      // The next page begins with this one's last date; where that date fills a page, it takes a larger one.
      size = last.date === from ? size * 2 : ROWS_AT_ONCE
      from = last.date
    }
  }

  private includes({ accountId, folder }: MessageRow): boolean {
    return this.sources.some(
      (source) => source.folder === folder && (source.accountId === undefined || source.accountId === accountId)
    )
  }

  private follow({ stored, deleted }: RowChanges): void {
    for (const row of stored) this.note(row.id, this.includes(row) ? row : null)
    for (const id of deleted) this.note(id, null)
    if (this.waiting || this.changed.size === 0 || !this.snapshot) return
    // Several transactions in a row are drawn once.
    this.waiting = true
    setTimeout(() => {
      this.waiting = false
      if (this.snapshot) this.publish(this.snapshot.rows, this.snapshot.complete)
    })
  }

  private note(id: string, row: MessageRow | null): void {
    this.changed.set(id, row)
  }

  /** Lays the changes over the rows. Until all have been read, changes are kept: a page may bring older copies. */
  private publish(rows: readonly MessageRow[], complete: boolean): void {
    const { changed } = this
    const isSorted = rows === this.snapshot?.rows
    const kept = changed.size === 0 ? rows : rows.filter(({ id }) => !changed.has(id))
    const added = [...changed.values()].filter((row) => row !== null).sort(listOrder)
    const sorted = isSorted ? kept : kept.toSorted(listOrder)
    this.snapshot = { rows: added.length === 0 ? sorted : merge(sorted, added), complete }
    if (complete) this.changed = new Map()
    for (const listener of [...this.listeners]) listener()
  }
}

/** Two sorted lists as one. */
function merge(rows: readonly MessageRow[], added: readonly MessageRow[]): readonly MessageRow[] {
  const merged: MessageRow[] = []
  let next = 0
  for (const row of rows) {
    for (let each = added[next]; each && listOrder(each, row) < 0; each = added[next]) {
      merged.push(each)
      next++
    }
    merged.push(row)
  }
  return next === added.length ? merged : [...merged, ...added.slice(next)]
}
