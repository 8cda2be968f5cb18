import type { ContentLine } from './calendar-lines.ts'
import { resolveTimeZone, wallToLocal, wallToUtc, wallToZone } from './time-zones.ts'

export const DAY_MS = 86_400_000

export interface CalendarDate {
  readonly epoch: number
  readonly allDay: boolean
}

const DATE = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)?(Z)?)?$/i
const DURATION = /^([+-])?P(?:(\d+)W)?(?:(\d+)D)?(?:T(?:(\d+)H)?(?:(\d+)M)?(?:(\d+)S)?)?$/i

/** The moment that a date property names; a date without a time begins at this computer's midnight. */
export function parseDate(line: ContentLine | undefined): CalendarDate | undefined {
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
  const zone = resolveTimeZone(line.params.get('TZID'))
  return { epoch: zone === undefined ? wallToLocal(wall) : wallToZone(wall, zone), allDay: false }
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
