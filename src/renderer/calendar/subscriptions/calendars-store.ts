/*
 * Holds the subscribed calendars, the download status of each and the state of the account sync in
 * one zustand store. Components read it as a hook, plain functions through getState. Changing one
 * calendar or one status copies the array or Map first, because zustand compares by identity and
 * would miss a change made in place.
 */
import { create } from 'zustand'
import type { AccountSyncStatus } from '../../../shared/account-sync.ts'
import type { Calendar } from '../../../shared/calendar/subscriptions.ts'
import { errorMessage } from '../../state/error-message.ts'

export const GENERIC_MESSAGE = 'Something went wrong. Please try again.'

export interface FeedStatus {
  readonly refreshing?: true
  /** Why the last download failed. */
  readonly error?: string
}

interface CalendarsState {
  /** Null until the main process has told. */
  readonly calendars: readonly Calendar[] | null
  /** By calendar id; one that is idle and well has no entry. */
  readonly status: ReadonlyMap<string, FeedStatus>
  readonly sync: AccountSyncStatus | null
  setCalendars(calendars: readonly Calendar[]): void
  /** In its place where it is listed, else at the end. */
  putCalendar(calendar: Calendar): void
  setStatus(calendarId: string, status: FeedStatus | undefined): void
  setSync(sync: AccountSyncStatus): void
}

export const useCalendars = create<CalendarsState>()((set) => ({
  calendars: null,
  status: new Map(),
  sync: null,
  setCalendars: (calendars) => set({ calendars }),
  putCalendar: (calendar) =>
    set((state) => {
      const calendars = state.calendars ?? []
      const index = calendars.findIndex(({ id }) => id === calendar.id)
      // A list that is still null counts as empty here, so the first calendar put makes it a list
      // of one.
      return { calendars: index === -1 ? [...calendars, calendar] : calendars.with(index, calendar) }
    }),
  setStatus: (calendarId, feedStatus) =>
    set((state) => {
      const status = new Map(state.status)
      // A status with neither a running download nor an error text, such as undefined or {},
      // removes the entry instead of storing it.
      if (feedStatus?.refreshing || feedStatus?.error) status.set(calendarId, feedStatus)
      else status.delete(calendarId)
      return { status }
    }),
  setSync: (sync) => set({ sync })
}))

export function listedCalendar(calendarId: string): Calendar | undefined {
  return useCalendars.getState().calendars?.find(({ id }) => id === calendarId)
}

export function calendarErrorMessage(error: unknown): string {
  return errorMessage(error, GENERIC_MESSAGE)
}
