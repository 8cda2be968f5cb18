import { WINDOWS_TO_IANA_MAP } from 'windows-iana'
import { lookup } from '../lookup.ts'
import { DAY_MS } from './day-numbers.ts'

/** What a clock on the wall shows, wherever it hangs. Months count from 1. */
export interface WallTime {
  readonly year: number
  readonly month: number
  readonly day: number
  readonly hour: number
  readonly minute: number
  readonly second: number
}

export const MAX_TZID_CHARS = 128

/** The territory under which the mapping names a zone for the whole world. */
const WORLD = '001'

/** The names that Windows programs give to time zones, with those of the time-zone database. */
export const WINDOWS_ZONES: Readonly<Record<string, string>> = {
  ...Object.fromEntries(
    WINDOWS_TO_IANA_MAP.filter(({ territory }) => territory === WORLD).map(({ windowsName, iana }) => [
      windowsName,
      iana[0]
    ])
  ),
  // The mapping keeps names that the database has replaced since.
  'India Standard Time': 'Asia/Kolkata',
  UTC: 'UTC'
}

/** Over ten years of days: enough for any view, and a bound for a hostile calendar. */
const MAX_REMEMBERED_DAYS = 4096

const midnightOffsets = new Map<Intl.DateTimeFormat, Map<number, number>>()
const formatters = new Map<string, Intl.DateTimeFormat>()

/** Shows what the clocks of a zone show; nothing for a zone that the platform doesn't know. */
export function zoneFormatter(zone: string): Intl.DateTimeFormat | undefined {
  // The platform ignores letter case. So must the key, or a hostile calendar fills the memory.
  const key = zone.toLowerCase()
  const known = formatters.get(key)
  if (known) return known
  try {
    const formatter = new Intl.DateTimeFormat('en-US', {
      timeZone: zone,
      hourCycle: 'h23',
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: 'numeric',
      minute: 'numeric',
      second: 'numeric'
    })
    formatters.set(key, formatter)
    return formatter
  } catch {
    return undefined
  }
}

/** The zone that a calendar means: a Windows name, a zone's own name, or that name behind a maker's prefix. */
export function resolveTimeZone(tzid: string | undefined): string | undefined {
  const name = tzid?.trim() ?? ''
  if (name === '' || name.length > MAX_TZID_CHARS) return undefined
  const segments = name.split('/').filter((segment) => segment !== '')
  const suffixes = [segments.slice(-3), segments.slice(-2)].filter(({ length }) => length >= 2)
  const candidates = [lookup(WINDOWS_ZONES, name), name, ...suffixes.map((suffix) => suffix.join('/'))]
  return candidates.find((candidate) => candidate !== undefined && zoneFormatter(candidate) !== undefined)
}

/** How far the zone's clocks are ahead of UTC at that moment, in milliseconds. */
export function zoneOffset(epoch: number, formatter: Intl.DateTimeFormat): number {
  // Asking the formatter is slow, and only on a day when the clocks change does the hour matter.
  const day = Math.floor(epoch / DAY_MS)
  const offset = midnightOffset(day, formatter)
  return offset === midnightOffset(day + 1, formatter) ? offset : askOffset(epoch, formatter)
}

function midnightOffset(day: number, formatter: Intl.DateTimeFormat): number {
  let offsets = midnightOffsets.get(formatter)
  if (!offsets || offsets.size >= MAX_REMEMBERED_DAYS) {
    offsets = new Map()
    midnightOffsets.set(formatter, offsets)
  }
  const offset = offsets.get(day) ?? askOffset(day * DAY_MS, formatter)
  offsets.set(day, offset)
  return offset
}

function askOffset(epoch: number, formatter: Intl.DateTimeFormat): number {
  const fields = new Map(formatter.formatToParts(epoch).map(({ type, value }) => [type, Number(value)]))
  const field = (type: Intl.DateTimeFormatPartTypes) => fields.get(type) ?? Number.NaN
  const shown = wallToUtc({
    year: field('year'),
    month: field('month'),
    day: field('day'),
    hour: field('hour') % 24,
    minute: field('minute'),
    second: field('second')
  })
  return shown - Math.floor(epoch / 1000) * 1000 || 0
}

export function wallToUtc({ year, month, day, hour, minute, second }: WallTime): number {
  const date = new Date(0)
  // Not Date.UTC, which takes the year 50 for 1950.
  date.setUTCFullYear(year, month - 1, day)
  return date.setUTCHours(hour, minute, second)
}

/** The moment at which this computer's own clock shows the time. */
export function wallToLocal({ year, month, day, hour, minute, second }: WallTime): number {
  const date = new Date(2000, 0, 1)
  date.setFullYear(year, month - 1, day)
  return date.setHours(hour, minute, second)
}

/** The moment at which the zone's clocks show the time; without a zone, this computer's. */
export function wallToZone(wall: WallTime, zone: string | undefined): number {
  return wallToEpoch(wallToUtc(wall), zone)
}

/**
 * The same for a time that is counted in milliseconds as if the clock showed UTC. A time that the clocks
 * skip in spring still gives a moment, and one that they show twice gives one.
 */
export function wallToEpoch(wall: number, zone: string | undefined): number {
  if (zone === 'UTC') return wall
  const formatter = zone === undefined ? undefined : zoneFormatter(zone)
  if (!formatter) return wallToLocal(wallFields(wall))
  const candidate = wall - zoneOffset(wall, formatter)
  // The first offset may be that of the other side of a clock change.
  return wall - zoneOffset(candidate, formatter)
}

export function epochToWall(epoch: number, zone: string | undefined): number {
  if (zone === 'UTC') return epoch
  const formatter = zone === undefined ? undefined : zoneFormatter(zone)
  return formatter ? epoch + zoneOffset(epoch, formatter) : epoch - new Date(epoch).getTimezoneOffset() * 60_000
}

function wallFields(wall: number): WallTime {
  const date = new Date(wall)
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
    hour: date.getUTCHours(),
    minute: date.getUTCMinutes(),
    second: date.getUTCSeconds()
  }
}
