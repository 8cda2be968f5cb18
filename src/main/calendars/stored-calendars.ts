import { z } from 'zod'
import type { AccountSyncState, SyncedRecord } from '../../shared/account-sync.ts'
import {
  CALENDAR_COLORS,
  type Calendar,
  cleanCalendarName,
  MAX_CALENDAR_ID_LENGTH
} from '../../shared/calendar/subscriptions.ts'
import { SYNC_KEY } from '../account-sync/sync-client.ts'

export type StoredCalendar = Calendar & SyncedRecord

export const calendarIdSchema = z.string().min(1).max(MAX_CALENDAR_ID_LENGTH)

/** What a calendar looks like, wherever it was stored; what can't be read of it doesn't cost the calendar. */
export const looksSchema = z.object({
  color: z.enum(CALENDAR_COLORS).catch('blue'),
  hidden: z.boolean().catch(false)
})

const counter = z.int().nonnegative().catch(0)

const calendarSchema = looksSchema.extend({
  id: calendarIdSchema,
  name: z.string(),
  host: z.string(),
  createdAt: z.number().catch(0),
  addressChangedAt: z.number().optional().catch(undefined),
  version: counter,
  edits: counter
})

const syncStateSchema = z.object({
  account: z.string().min(1),
  cursor: counter,
  removals: z.array(z.unknown()).catch([])
})

/** The calendars of a file that the user may have edited, the oldest first. */
export function readCalendars(value: unknown): StoredCalendar[] {
  const entries = Array.isArray(value) ? value.flatMap((entry) => calendarSchema.safeParse(entry).data ?? []) : []
  return entries
    .map((entry) => ({
      ...entry,
      name: cleanCalendarName(entry.name) || entry.host,
      addressChangedAt: entry.addressChangedAt ?? entry.createdAt
    }))
    .sort((a, b) => a.createdAt - b.createdAt || (a.id < b.id ? -1 : 1))
}

export function readSyncState(value: unknown): AccountSyncState | undefined {
  const state = syncStateSchema.safeParse(value).data
  const isKey = (key: unknown): key is string => typeof key === 'string' && SYNC_KEY.test(key)
  return state && { ...state, removals: [...new Set(state.removals.filter(isKey))] }
}

/** What the page sees of a calendar. */
export function shownCalendar({ version: _version, edits: _edits, ...calendar }: StoredCalendar): Calendar {
  return calendar
}
