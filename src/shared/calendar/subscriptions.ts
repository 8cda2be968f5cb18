import { cutText } from '../text.ts'

export const CALENDAR_COLORS = ['pink', 'teal', 'red', 'purple', 'orange', 'green', 'blue'] as const
export const MAX_CALENDARS = 50
export const MAX_CALENDAR_NAME_LENGTH = 100
export const MAX_CALENDAR_ID_LENGTH = 100

export const TOO_MANY_CALENDARS_MESSAGE = `You can add up to ${MAX_CALENDARS} calendars.`
export const DUPLICATE_CALENDAR_MESSAGE = 'You’ve already added this calendar.'
export const CALENDAR_REMOVED_MESSAGE = 'This calendar was removed.'

export type CalendarColor = (typeof CALENDAR_COLORS)[number]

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

/** What the user chose for a calendar; what is absent or empty is chosen for them. */
export interface CalendarChoices {
  readonly name?: string | undefined
  readonly color?: CalendarColor | undefined
  readonly hidden?: boolean | undefined
}

/** An address that was just downloaded, and the name that its feed gives itself. */
export interface FeedSource {
  readonly url: string
  readonly name: string | undefined
  readonly at: number
}

/** The first colour that no calendar has; once all are taken, they come round again. */
export function nextCalendarColor(used: readonly CalendarColor[]): CalendarColor {
  const unused = CALENDAR_COLORS.find((color) => !used.includes(color))
  return unused ?? CALENDAR_COLORS[used.length % CALENDAR_COLORS.length] ?? 'blue'
}

export function cleanCalendarName(name: string | undefined): string {
  const oneLine = (name ?? '').replace(/[\s\u0000-\u001f\u007f]+/g, ' ').trim()
  return cutText(oneLine, MAX_CALENDAR_NAME_LENGTH).trim()
}

export function newCalendar(
  id: string,
  choices: CalendarChoices,
  source: FeedSource,
  others: readonly Calendar[]
): Calendar {
  const host = new URL(source.url).hostname
  return {
    id,
    name: cleanCalendarName(choices.name) || cleanCalendarName(source.name) || host,
    color: choices.color ?? nextCalendarColor(others.map(({ color }) => color)),
    host,
    createdAt: source.at,
    hidden: false,
    addressChangedAt: source.at
  }
}

/** The calendar after the user's changes; `source` is its new address, if it has one. */
export function editCalendar<Edited extends Calendar>(
  calendar: Edited,
  choices: CalendarChoices,
  source?: FeedSource
): Edited {
  return {
    ...calendar,
    name: cleanCalendarName(choices.name) || cleanCalendarName(source?.name) || calendar.name,
    color: choices.color ?? calendar.color,
    hidden: choices.hidden ?? calendar.hidden,
    ...(source && { host: new URL(source.url).hostname, addressChangedAt: source.at })
  }
}
