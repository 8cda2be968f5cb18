/*
 * Types alone, for the calendar channels: what the page sends, what it gets back and what it is
 * told unasked. `channels.ts` merges the two channel maps at the end into `Requests` and `Pushes`,
 * from which the bridge takes its signatures.
 */
import type { AccountSyncStatus } from '../shared/account-sync.ts'
import type { CalendarFeed } from '../shared/calendar/calendar-feed.ts'
import type { Calendar, CalendarColor } from '../shared/calendar/subscriptions.ts'

export interface CalendarSyncEvent {
  readonly status: AccountSyncStatus
  readonly calendarsChanged: boolean
}

export interface SubscribeCalendarInput {
  readonly url: string
  readonly name?: string
  readonly color?: CalendarColor
}

/**
 * Only `id` is required. The answer may lack a feed, whereas the answer to a subscribe has to
 * bring one.
 */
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
  'calendars:sync': () => AccountSyncStatus
  'calendars:sync-status': () => AccountSyncStatus
}

export interface CalendarPushes {
  'calendars:sync-event': CalendarSyncEvent
}
