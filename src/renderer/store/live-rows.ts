import { Dexie } from 'dexie'
import type { MailFlags } from '../../shared/mail-message.ts'
import type { PelliwickDB } from './database.ts'
import { FlagsAhead } from './flags-ahead.ts'
import { type ConversationRows, GroupedRows } from './grouped-rows.ts'
import type { MessageRow } from './message-row.ts'
import type { RowChanges } from './row-changes.ts'
import type { FolderPages } from './row-pages.ts'
import { rowsFromThread } from './rows-from-thread.ts'
import { storedAccountIds } from './stored-places.ts'
import { TextMap } from './text-map.ts'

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

/** What is read first. */
const FIRST_ROWS = 100
/** From here on it is quicker to sort everything than to place each conversation. */
const FEW_CHANGES = 2000

const openSets = new Set<LiveRows>()
const flagsAhead = new FlagsAhead()

/**
 * Lists let go of these rows' conversations, as far as they lie in the rows' folders, before the work has deleted
 * them: for thousands that takes seconds. What is still stored when it ends, or fails, shows again.
 */
export async function withoutConversations<Result>(
  rows: readonly MessageRow[],
  work: () => Promise<Result>
): Promise<Result> {
  const takeBacks = [...openSets].map((set) => set.letGo(rows))
  try {
    return await work()
  } finally {
    for (const takeBack of takeBacks) takeBack()
  }
}

/**
 * Lists show these flags before the work has stored them: it may have to wait for a long transaction, such as a
 * rebuild of the labels. When it ends, or fails, they show what is stored.
 */
export async function withFlagsShown<Result>(
  ids: readonly string[],
  flags: Partial<MailFlags>,
  work: () => Promise<Result>
): Promise<Result> {
  const showAnew = () => {
    for (const set of openSets) set.showFlagsAnew(ids)
  }
  const end = flagsAhead.begin(ids, flags)
  showAnew()
  try {
    return await work()
  } finally {
    end()
    showAnew()
  }
}

/** A row's conversation as far as it lies in the row's folder and as it shows, if a list has all of that folder. */
export function listedMembers({ id }: MessageRow): ConversationRows | undefined {
  return [...openSets].map((set) => set.allMembersOf(id)).find((members) => members !== undefined)
}

/** A row as it shows, if a list has it. */
export function listedRow(id: string): MessageRow | undefined {
  for (const set of openSets) {
    const row = set.shownRow(id)
    if (row) return row
  }
  return undefined
}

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
  private newer = new TextMap<true>()
  /** Rows that are stored, but were let go of; as they are now. */
  private leaving = new TextMap<MessageRow>()
  private waiting = false
  private opening = 0
  private loading: Promise<void> | undefined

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

  /** All that is stored, also what was let go of, once it has been read. The set has to be open. */
  async storedRows(): Promise<readonly ConversationRows[]> {
    await this.loading
    if (this.waiting && this.snapshot) this.publish(this.snapshot.complete)
    return [...(this.snapshot?.conversations ?? []), ...[...this.leaving.values()].map((row) => [row])]
  }

  shownRow(id: string): MessageRow | undefined {
    return this.shown.get(id)
  }

  allMembersOf(id: string): ConversationRows | undefined {
    const row = this.snapshot?.complete ? this.shown.get(id) : undefined
    return row && this.membersInFolder(row)
  }

  /** Answers what brings back those that have not been deleted by then. */
  letGo(rows: readonly MessageRow[]): () => void {
    const members = rows.flatMap((row) => this.membersInFolder(row))
    this.follow({ stored: [], deleted: members.map(({ id }) => id) })
    for (const row of members) this.leaving.set(row.id, row)
    return () => {
      const stored = members.flatMap(({ id }) => this.leaving.get(id) ?? [])
      for (const { id } of stored) this.leaving.delete(id)
      this.follow({ stored, deleted: [] })
    }
  }

  showFlagsAnew(ids: readonly string[]): void {
    const rows = ids.flatMap((id) => this.shown.get(id) ?? [])
    this.follow({ stored: rows.filter((row) => flagsAhead.shown(row) !== row), deleted: [] })
  }

  private membersInFolder(row: MessageRow): ConversationRows {
    return this.shown.membersOf(row).filter(({ folder }) => folder === row.folder)
  }

  private open(): void {
    openSets.add(this)
    this.stopFollowing = this.database.onRowsChanged((changes) => this.follow(changes))
    this.opening++
    const opening = this.opening
    this.loading = this.load(opening)
    this.loading.catch((error: unknown) => console.error('[live-query]', error))
  }

  private close(): void {
    openSets.delete(this)
    this.leaving = new TextMap()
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
      for (const row of rows)
        if (this.includes(row) && !this.newer.get(row.id) && !this.leaving.get(row.id)) target.set(row)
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
    for await (const rows of rowsFromThread(this.database, await this.places(folders))) {
      if (!current()) return
      fill(all, rows)
    }
    if (!current()) return
    this.shown = all
    this.filling = null
    this.publish(true)
  }

  private startFilling(): GroupedRows {
    this.newer = new TextMap()
    this.filling = new GroupedRows()
    return this.filling
  }

  private async newest(folder: string): Promise<readonly MessageRow[]> {
    const rows = await Promise.all(
      (await this.accountsOf(folder)).map((accountId) =>
        this.byDate(accountId, folder).reverse().limit(FIRST_ROWS).toArray()
      )
    )
    return rows
      .flat()
      .sort((a, b) => b.date - a.date)
      .slice(0, FIRST_ROWS)
  }

  private async places(folders: readonly string[]): Promise<readonly FolderPages[]> {
    const places = folders.map(async (folder) =>
      (await this.accountsOf(folder)).map((accountId) => ({ accountId, folder }))
    )
    return (await Promise.all(places)).flat()
  }

  /** Account by account: one that has a full folder of the same name must not slow the others down. */
  private byDate(accountId: string, folder: string) {
    return this.database.messages
      .where('[accountId+folder+date]')
      .between([accountId, folder, Dexie.minKey], [accountId, folder, Dexie.maxKey], true, true)
  }

  private async accountsOf(folder: string): Promise<readonly string[]> {
    const wanted = this.sources.filter((source) => source.folder === folder).map(({ accountId }) => accountId)
    const named = wanted.filter((accountId) => accountId !== undefined)
    if (named.length === wanted.length) return named
    return storedAccountIds(this.database.messages)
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
    if (this.filling) this.newer.set(id, true)
    if (!row) {
      this.leaving.delete(id)
      this.filling?.delete(id)
      return this.shown.delete(id)
    }
    if (this.leaving.get(id)) {
      this.leaving.set(id, row)
      return false
    }
    const shown = flagsAhead.shown(row)
    this.filling?.set(shown)
    this.shown.set(shown)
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
