export interface RecurrenceRule {
  readonly freq: 'daily' | 'weekly' | 'monthly' | 'yearly'
  readonly interval: number
  /** Weekdays count from Sunday, which is 0. */
  readonly weekStart: number
  /** The last start that is allowed. */
  readonly until?: number
  /** Only while a rule is read: it then becomes `until`. */
  readonly count?: number
  readonly byDay?: readonly { readonly day: number; readonly nth?: number }[]
  readonly byMonthDay?: readonly number[]
  readonly byMonth?: readonly number[]
  readonly bySetPos?: readonly number[]
}

/** Times are wall-clock times of the event's zone: milliseconds since 1970, as if that clock showed UTC. */
export interface CalendarEvent {
  readonly uid: string
  readonly title: string
  readonly location?: string
  readonly description?: string
  readonly meetingUrl?: string
  readonly allDay: boolean
  readonly start: number
  readonly duration: number
  /** Absent where the times mean whatever clock the user lives by. */
  readonly zone?: string
  readonly rule?: RecurrenceRule
  readonly rdates?: readonly number[]
  readonly exdates?: readonly number[]
  /** The start of the occurrence that this event stands in for. */
  readonly recurrenceId?: number
}

export interface CalendarFeed {
  readonly name?: string
  readonly events: readonly CalendarEvent[]
  readonly truncated?: true
}
