import { Dexie } from 'dexie'
import type { PelliwickDB } from './database.ts'
import { listOrder, placeInList } from './list-order.ts'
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
  /** Counts the snapshots of one set. */
  readonly version: number
  /** How it came from the version before, where that was a matter of few rows. */
  readonly changes?: readonly RowChange[]
}

/** A row as it was and as it is; absent where there was or is none. */
export interface RowChange {
  readonly before?: MessageRow
  readonly after?: MessageRow
}

/** Enough for the first screen. */
const FIRST_ROWS = 100
/** So many rows are read in one go that the window never waits noticeably for them. */
const ROWS_AT_ONCE = 500
/** From here on it is quicker to sort everything than to place each row. */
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
  /** The snapshot's rows by their ids, once it is complete. */
  private known = new Map<string, MessageRow>()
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
    this.known = new Map()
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
    for (const row of stored) {
      if (this.includes(row)) this.changed.set(row.id, row)
      else this.drop(row.id)
    }
    for (const id of deleted) this.drop(id)
    if (this.waiting || this.changed.size === 0 || !this.snapshot) return
    // Several transactions in a row are drawn once.
    this.waiting = true
    setTimeout(() => {
      this.waiting = false
      if (this.snapshot) this.publish(this.snapshot.rows, this.snapshot.complete)
    })
  }

  /** Most rows that are deleted or stored elsewhere were never ours. */
  private drop(id: string): void {
    if (!this.snapshot?.complete || this.known.has(id) || this.changed.has(id)) this.changed.set(id, null)
  }

  /** Lays the changes over the rows. Until all have been read, changes are kept: a page may bring older copies. */
  private publish(rows: readonly MessageRow[], complete: boolean): void {
    const { changed, snapshot } = this
    const version = (snapshot?.version ?? 0) + 1
    if (snapshot?.complete && changed.size <= FEW_CHANGES) {
      this.snapshot = { ...this.replaceFew(rows), complete, version }
    } else {
      const kept = rows.filter(({ id }) => !changed.has(id))
      const current = [...kept, ...[...changed.values()].filter((row) => row !== null)].sort(listOrder)
      this.snapshot = { rows: current, complete, version }
      if (complete) this.known = new Map(current.map((row) => [row.id, row]))
    }
    if (complete) this.changed = new Map()
    for (const listener of [...this.listeners]) listener()
  }

  /** Puts each changed row in its place, which costs no look at the others. */
  private replaceFew(rows: readonly MessageRow[]): Required<Pick<LiveRowsSnapshot, 'rows' | 'changes'>> {
    const current = rows.slice()
    const changes: RowChange[] = []
    for (const [id, after] of this.changed) {
      const before = this.known.get(id)
      if (before) current.splice(placeInList(current, before), 1)
      if (after) {
        current.splice(placeInList(current, after), 0, after)
        this.known.set(id, after)
      } else this.known.delete(id)
      changes.push({ ...(before && { before }), ...(after && { after }) })
    }
    return { rows: current, changes }
  }
}
