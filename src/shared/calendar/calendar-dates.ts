import type { ContentLine } from './calendar-lines.ts'
import { DAY_MS, dayNumber, monthLength } from './day-numbers.ts'
import { wallToLocal, wallToUtc, wallToZone } from './time-zones.ts'

/** The zone that a TZID stands for, or that of times which name none. */
export type ZoneResolver = (tzid: string | undefined) => string | undefined

export interface CalendarDate {
  readonly epoch: number
  readonly allDay: boolean
}

/** A date or a time as a feed writes it, not yet tied to a moment. */
export interface TimeValue {
  readonly wall: number
  readonly allDay: boolean
  readonly utc: boolean
  readonly tzid?: string
}

const DATE = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)?(Z)?)?$/i
const DURATION = /^([+-])?P(?:(\d+)W)?(?:(\d+)D)?(?:T(?:(\d+)H)?(?:(\d+)M)?(?:(\d+)S)?)?$/i

/** The moment that a date property names; a date without a time begins at this computer's midnight. */
export function parseDate(line: ContentLine | undefined, resolveZone: ZoneResolver): CalendarDate | undefined {
  const match = line && DATE.exec(line.value.trim())
  if (!match) return undefined
  const [, year, month, day, hour, minute, second, utc] = match
  const date = { year: Number(year), month: Number(month), day: Number(day) }
  if (date.month < 1 || date.month > 12 || date.day < 1 || date.day > 31) return undefined

  if (hour === undefined || line.params.get('VALUE')?.toUpperCase() === 'DATE') {
    return { epoch: wallToLocal({ ...date, hour: 0, minute: 0, second: 0 }), allDay: true }
  }
  const wall = { ...date, hour: Number(hour), minute: Number(minute), second: Number(second ?? 0) }
  if (utc) return { epoch: wallToUtc(wall), allDay: false }
  return { epoch: wallToZone(wall, resolveZone(line.params.get('TZID'))), allDay: false }
}

/** Stricter than `parseDate`: a rule would repeat an impossible date, which therefore isn't rolled over. */
export function parseTime(value: string, params?: ContentLine['params']): TimeValue | undefined {
  const match = DATE.exec(value.trim())
  if (!match) return undefined
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = match
    .slice(1, 7)
    .map((digits) => Number(digits ?? 0))
  if (month < 1 || month > 12 || day < 1 || day > monthLength(year, month - 1)) return undefined

  const midnight = dayNumber(year, month - 1, day) * DAY_MS
  if (match[4] === undefined || params?.get('VALUE')?.toUpperCase() === 'DATE') {
    return { wall: midnight, allDay: true, utc: false }
  }
  if (hour > 23 || minute > 59) return undefined
  const wall = midnight + ((hour * 60 + minute) * 60 + Math.min(second, 59)) * 1000
  const utc = match[7] !== undefined
  const tzid = utc ? undefined : params?.get('TZID')
  return { wall, allDay: false, utc, ...(tzid && { tzid }) }
}

/** A duration in milliseconds, which may be negative. */
export function parseDuration(value: string | undefined): number | undefined {
  const match = DURATION.exec(value?.trim() ?? '')
  if (!match) return undefined
  const [weeks = 0, days = 0, hours = 0, minutes = 0, seconds = 0] = match.slice(2).map((digits) => Number(digits ?? 0))
  const duration = (weeks * 7 + days) * DAY_MS + hours * 3_600_000 + minutes * 60_000 + seconds * 1000
  return match[1] === '-' ? -duration : duration
}

/** The midnight some days after that of `epoch`. Counted in hours, it is missed when the clocks change. */
export function addLocalDays(epoch: number, days: number): number {
  const date = new Date(epoch)
  date.setDate(date.getDate() + days)
  return date.setHours(0, 0, 0, 0)
}

/** A moment as calendars write it: `20250301T090000Z`. */
export function formatUtcTime(epoch: number): string {
  return new Date(epoch).toISOString().replace(/[-:]|\.\d+/g, '')
}

/** The date that this computer's clock shows at that moment: `20250301`. */
export function formatLocalDate(epoch: number): string {
  const date = new Date(epoch)
  const digits = (value: number, length: number) => String(value).padStart(length, '0')
  return digits(date.getFullYear(), 4) + digits(date.getMonth() + 1, 2) + digits(date.getDate(), 2)
}
