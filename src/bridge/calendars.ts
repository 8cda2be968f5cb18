import type { CalendarFeed } from '../shared/calendar/calendar-feed.ts'
import type { Calendar, CalendarColor } from '../shared/calendar/subscriptions.ts'

export interface CalendarSyncStatus {
  readonly state: 'off' | 'signed-out' | 'syncing' | 'synced' | 'unavailable' | 'error'
  readonly syncedAt?: number
  readonly error?: 'rate' | 'limit' | 'failed'
}

export interface CalendarSyncEvent {
  readonly status: CalendarSyncStatus
  readonly calendarsChanged: boolean
}

export interface SubscribeCalendarInput {
  readonly url: string
  readonly name?: string
  readonly color?: CalendarColor
}

export interface UpdateCalendarInput {
  readonly id: string
  readonly url?: string
  readonly name?: string
  readonly color?: CalendarColor
  readonly hidden?: boolean
}

export interface CalendarRequests {
  'calendars:list': () => Calendar[]
  'calendars:subscribe': (input: SubscribeCalendarInput) => { readonly calendar: Calendar; readonly feed: CalendarFeed }
  'calendars:update': (input: UpdateCalendarInput) => { readonly calendar: Calendar; readonly feed?: CalendarFeed }
  'calendars:unsubscribe': (calendarId: string) => void
  'calendars:fetch': (calendarId: string) => CalendarFeed
  'calendars:sync': () => CalendarSyncStatus
  'calendars:sync-status': () => CalendarSyncStatus
}

export interface CalendarPushes {
  'calendars:sync-event': CalendarSyncEvent
}
