import { z } from 'zod'
import type { SyncAck, SyncChange, SyncItem, SyncPage } from '../../bridge/sync.ts'
import { confirmed, isUnsent, offerAgain, outranks } from '../../shared/account-sync.ts'
import { MAX_ACCOUNT_SYNC_CHANGES } from '../../shared/ai-limits.ts'
import { normalizeCalendarUrl } from '../../shared/calendar/calendar-url.ts'
import { cleanCalendarName } from '../../shared/calendar/subscriptions.ts'
import { SYNC_KEY } from '../account-sync/sync-client.ts'
import { looksSchema, type StoredCalendar } from './stored-calendars.ts'

/** What this device has. */
export interface LocalCalendars {
  readonly calendars: readonly StoredCalendar[]
  /** By calendar id; one that can't be read is missing. */
  readonly addresses: ReadonlyMap<string, string>
  readonly removals: readonly string[]
}

export interface Merged extends LocalCalendars {
  /** Whether the user would see a difference. */
  readonly changed: boolean
}

const syncedSchema = looksSchema.extend({
  url: z.string(),
  name: z.string().catch(''),
  created_at: z.number().nonnegative().optional().catch(undefined)
})

/** Takes in the account's changes. What was changed or removed here wins, except over a removal there. */
export function applyPage(local: LocalCalendars, page: SyncPage, now: number): Merged {
  const merge = startMerge({ ...local, calendars: page.reset ? local.calendars.map(offerAgain) : local.calendars })
  for (const item of page.items) {
    if (item.deleted) merge.forget(item.key)
    else applyItem(merge, item, now)
  }
  return merge.result()
}

function applyItem(merge: Merge, { key, version, data }: SyncItem, now: number): void {
  const own = merge.calendars.get(key)
  if (merge.removals.has(key)) return
  if (own && outranks(own, { version })) {
    // The push whose answer got lost has arrived: a twin mustn't pass for the only one that the account has.
    merge.calendars.set(key, { ...own, version: Math.max(own.version, version) })
    return
  }
  const synced = readSyncedCalendar(data)
  if (!synced) return

  // Two devices added the same address. The lower key stays, so that all of them choose alike.
  const twin = [...merge.calendars.values()].find(({ id }) => id !== key && merge.addresses.get(id) === synced.url)
  if (twin?.version === 0) merge.forget(twin.id)
  else if (twin) {
    const loser = key < twin.id ? twin.id : key
    merge.forget(loser)
    merge.removals.add(loser)
    if (loser === key) return
  }

  const { url, color, hidden } = synced
  const host = new URL(url).hostname
  const createdAt = synced.created_at ?? own?.createdAt ?? now
  const addressChangedAt = own && merge.addresses.get(key) === url ? own.addressChangedAt : now
  const name = cleanCalendarName(synced.name) || host
  merge.calendars.set(key, { id: key, name, color, host, createdAt, hidden, addressChangedAt, version, edits: 0 })
  merge.addresses.set(key, url)
  merge.changed = true
}

function readSyncedCalendar(data: unknown) {
  const synced = syncedSchema.safeParse(data).data
  const address = synced && normalizeCalendarUrl(synced.url)
  return address && 'url' in address ? { ...synced, url: address.url } : undefined
}

/** The next push: removals first, and no key that went out in this run already. */
export function pendingChanges(local: LocalCalendars, pushed: ReadonlySet<string>): SyncChange[] {
  const removals = local.removals.map((key): SyncChange => ({ key, deleted: true }))
  const edits = local.calendars.filter(isUnsent).flatMap(({ id, name, color, hidden, createdAt }) => {
    const url = local.addresses.get(id)
    if (url === undefined || !SYNC_KEY.test(id)) return []
    return { key: id, data: { name, color, url, hidden, created_at: createdAt } }
  })
  return [...removals, ...edits].filter(({ key }) => !pushed.has(key)).slice(0, MAX_ACCOUNT_SYNC_CHANGES)
}

/** `sent` are the calendars as they were when the push left: the user may have gone on meanwhile. */
export function applyAcks(local: LocalCalendars, sent: readonly StoredCalendar[], acks: readonly SyncAck[]): Merged {
  const merge = startMerge(local)
  for (const { key, version, deleted } of acks) {
    const own = merge.calendars.get(key)
    const sentEdits = sent.find(({ id }) => id === key)?.edits
    if (deleted) merge.forget(key)
    else if (own) merge.calendars.set(key, confirmed(own, version, sentEdits))
    else if (sentEdits !== undefined) merge.removals.add(key)
  }
  return merge.result()
}

type Merge = ReturnType<typeof startMerge>

/** A copy to work on. */
function startMerge(local: LocalCalendars) {
  return {
    calendars: new Map(local.calendars.map((calendar) => [calendar.id, calendar])),
    addresses: new Map(local.addresses),
    removals: new Set(local.removals),
    changed: false as boolean,
    forget(key: string): void {
      if (this.calendars.delete(key)) this.changed = true
      this.addresses.delete(key)
      this.removals.delete(key)
    },
    result(): Merged {
      const { calendars, addresses, removals, changed } = this
      return { calendars: [...calendars.values()], addresses, removals: [...removals], changed }
    }
  }
}
