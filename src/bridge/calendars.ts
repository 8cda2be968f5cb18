import type { LabelColor } from './ai.ts'

export type CalendarColor = LabelColor

/** A subscription; its feed address stays in the main process. */
export interface Calendar {
  readonly id: string
  readonly name: string
  readonly color: CalendarColor
  readonly host: string
  readonly createdAt: number
  readonly hidden: boolean
  readonly addressChangedAt: number
}

export interface RecurrenceRule {
  readonly freq: 'daily' | 'weekly' | 'monthly' | 'yearly'
  readonly interval: number
  readonly weekStart: number
  readonly until?: number
  readonly count?: number
  readonly byDay?: readonly { readonly day: number; readonly nth?: number }[]
  readonly byMonthDay?: readonly number[]
  readonly byMonth?: readonly number[]
  readonly bySetPos?: readonly number[]
}

/** Times are wall-clock milliseconds of the event's zone. */
export interface CalendarEvent {
  readonly uid: string
  readonly title: string
  readonly location?: string
  readonly description?: string
  readonly meetingUrl?: string
  readonly allDay: boolean
  readonly start: number
  readonly duration: number
  readonly zone?: string
  readonly rule?: RecurrenceRule
  readonly rdates?: readonly number[]
  readonly exdates?: readonly number[]
  readonly recurrenceId?: number
}

export interface CalendarFeed {
  readonly name?: string
  readonly events: readonly CalendarEvent[]
  readonly truncated?: true
}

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
