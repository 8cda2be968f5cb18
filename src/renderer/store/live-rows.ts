import { Dexie } from 'dexie'
import type { PelliwickDB } from './database.ts'
import { type ConversationRows, GroupedRows } from './grouped-rows.ts'
import type { MessageRow } from './message-row.ts'
import type { RowChanges } from './row-changes.ts'

/** A folder of one account, or of every account that has one of that name. */
export interface RowSource {
  readonly folder: string
  readonly accountId?: string
}

export interface LiveRowsSnapshot {
  /** In no order. A conversation keeps its place; one that is gone leaves it empty. */
  readonly conversations: readonly ConversationRows[]
  /** Only the newest are there until the rest has been read. */
  readonly complete: boolean
  /** Counts the snapshots of one set. */
  readonly version: number
  /** The places of what differs from the version before, where that is little. */
  readonly changes?: readonly number[]
}

/** What is read first, and how much of it the first screen needs: other accounts may have a folder of that name. */
const FIRST_ROWS = 100
const FIRST_SCREEN = 30
/** So many rows are read in one go that the window never waits noticeably for them. */
const ROWS_AT_ONCE = 500
/** From here on it is quicker to sort everything than to place each conversation. */
const FEW_CHANGES = 200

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
  private version = 0
  private shown = new GroupedRows()
  /** Takes the place of the rows shown once all have been read. */
  private filling: GroupedRows | null = null
  /** The rows that have changed since the filling began: what is read of them may be out of date. */
  private newer = new Set<string>()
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
    this.shown = new GroupedRows()
    this.filling = null
  }

  private async load(opening: number): Promise<void> {
    const current = () => this.opening === opening
    const fill = (target: GroupedRows, rows: readonly MessageRow[]) => {
      for (const row of rows) if (this.includes(row) && !this.newer.has(row.id)) target.set(row)
    }
    const folders = [...new Set(this.sources.map(({ folder }) => folder))]

    this.startFilling()
    const first = await Promise.all([
      this.database.messages.where('pinnedAt').above(0).toArray(),
      ...folders.map((folder) => this.newest(folder))
    ])
    if (!current()) return
    fill(this.shown, first.flat())
    this.publish(false)

    const all = this.startFilling()
    for (const folder of folders) {
      for await (const rows of this.pages(folder)) {
        if (!current()) return
        fill(all, rows)
      }
    }
    if (!current()) return
    this.shown = all
    this.filling = null
    this.publish(true)
  }

  private startFilling(): GroupedRows {
    this.newer = new Set()
    this.filling = new GroupedRows()
    return this.filling
  }

  /** Reads them in one go: a filter in the query would have each row come on its own. */
  private async newest(folder: string): Promise<readonly MessageRow[]> {
    for (let limit = FIRST_ROWS; ; limit *= 4) {
      const rows = await this.database.messages
        .where('[folder+date]')
        .between([folder, Dexie.minKey], [folder, Dexie.maxKey])
        .reverse()
        .limit(limit)
        .toArray()
      const ours = rows.filter((row) => this.includes(row))
      if (ours.length >= FIRST_SCREEN || rows.length < limit) return ours
    }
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
    let changed = false
    for (const row of stored) changed = this.change(row.id, this.includes(row) ? row : null) || changed
    for (const id of deleted) changed = this.change(id, null) || changed
    if (this.waiting || !changed || !this.snapshot) return
    // Several transactions in a row are drawn once.
    this.waiting = true
    setTimeout(() => {
      this.waiting = false
      if (this.snapshot) this.publish(this.snapshot.complete)
    })
  }

  /** Answers whether that shows: most rows that are deleted or stored elsewhere were never ours. */
  private change(id: string, row: MessageRow | null): boolean {
    if (this.filling) this.newer.add(id)
    if (!row) {
      this.filling?.delete(id)
      return this.shown.delete(id)
    }
    this.filling?.set(row)
    this.shown.set(row)
    return true
  }

  private publish(complete: boolean): void {
    const { conversations, changes } = this.shown.handOut()
    const follows = this.snapshot?.complete && changes.length <= FEW_CHANGES
    this.version++
    this.snapshot = { conversations, complete, version: this.version, ...(follows && { changes }) }
    for (const listener of [...this.listeners]) listener()
  }
}
