import { parseTime, type ZoneResolver } from './calendar-dates.ts'
import { DAY_MS, dayNumber } from './day-numbers.ts'
import { expandRule } from './expand-rule.ts'
import { readRule } from './parse-rule.ts'
import { resolveTimeZone, WINDOWS_ZONES, zoneFormatter, zoneOffset } from './time-zones.ts'
import type { Observance, ZoneDefinition } from './zone-definitions.ts'

const OFFSET = /^([+-])(\d\d)([0-5]\d)(?:00)?$/
const MINUTE_MS = 60_000
/** Windows can't say "at midnight", and changes such clocks at 23:59:59. */
const CHANGE_TOLERANCE_MS = MINUTE_MS

/** A change of the clocks: its moment, and the offsets before and after it. */
interface ClockChange {
  readonly at: number
  readonly from: number
  readonly to: number
}

/**
 * Finds the zone behind each TZID of one calendar. Names come first; Outlook and Exchange make some up
 * ("Customized Time Zone"), and then the offsets that the calendar gives for that name decide.
 */
export function zoneResolver(
  definitions: ReadonlyMap<string, ZoneDefinition>,
  feedZone?: string,
  year = new Date().getFullYear()
): ZoneResolver {
  const resolved = new Map<string, string | undefined>()
  const resolve = (tzid: string) => {
    const definition = definitions.get(tzid)
    const named = resolveTimeZone(definition?.location) ?? resolveTimeZone(tzid)
    return named ?? (definition && (fixedOffsetZone(definition) ?? changingZone(definition, year))) ?? feedZone
  }
  return (tzid) => {
    if (!tzid) return feedZone
    if (!resolved.has(tzid)) resolved.set(tzid, resolve(tzid))
    return resolved.get(tzid)
  }
}

/** The zone of a definition that knows a single offset. */
export function fixedOffsetZone({ observances }: ZoneDefinition): string | undefined {
  const offsets = new Set(observances.map((observance) => offsetOf(observance, 'TZOFFSETTO')))
  offsets.delete(undefined)
  return offsets.size === 1 ? zoneAtOffset([...offsets][0]) : undefined
}

/** A known zone whose clocks change as the definition says they do this year; else its standard time all year. */
function changingZone({ observances }: ZoneDefinition, year: number): string | undefined {
  const began = ({ properties }: Observance) => parseTime(properties.get('DTSTART') ?? '')?.wall ?? 0
  /** Of a zone's several eras the last one holds. */
  const latest = (standard: boolean) =>
    observances
      .filter((observance) => observance.standard === standard)
      .sort((a, b) => began(a) - began(b))
      .at(-1)
  const current = [latest(true), latest(false)].filter((observance) => observance !== undefined)
  const changes = current.flatMap((observance) => changeIn(year, observance) ?? [])
  const matches = (zone: string) => changes.every((change) => hasChange(zone, change))
  const twin = changes.length === 2 ? Object.values(WINDOWS_ZONES).find(matches) : undefined
  if (twin) return twin
  const standard = latest(true)
  return standard && zoneAtOffset(offsetOf(standard, 'TZOFFSETTO'))
}

function changeIn(year: number, observance: Observance): ClockChange | undefined {
  const start = parseTime(observance.properties.get('DTSTART') ?? '')?.wall
  const from = offsetOf(observance, 'TZOFFSETFROM')
  const to = offsetOf(observance, 'TZOFFSETTO')
  if (start === undefined || from === undefined || to === undefined) return undefined
  // The times are those of the clock before the change; only UNTIL is in UTC.
  const rule = readRule(observance.properties.get('RRULE') ?? '', (until) => until.wall + from)
  // A count can only be followed from the start, which Outlook puts in the year 1601.
  if (rule?.freq !== 'yearly' || rule.count !== undefined) return undefined
  const [wall] = expandRule(rule, start, dayNumber(year, 0, 1) * DAY_MS, dayNumber(year + 1, 0, 1) * DAY_MS - 1, 1)
  return wall === undefined ? undefined : { at: wall - from, from, to }
}

function hasChange(zone: string, { at, from, to }: ClockChange): boolean {
  const formatter = zoneFormatter(zone)
  return (
    formatter !== undefined &&
    zoneOffset(at - CHANGE_TOLERANCE_MS, formatter) === from &&
    zoneOffset(at + CHANGE_TOLERANCE_MS, formatter) === to
  )
}

function offsetOf({ properties }: Observance, name: 'TZOFFSETFROM' | 'TZOFFSETTO'): number | undefined {
  const [, sign, hours, minutes] = OFFSET.exec(properties.get(name) ?? '') ?? []
  if (sign === undefined) return undefined
  const offset = (Number(hours) * 60 + Number(minutes)) * MINUTE_MS
  return sign === '-' ? 0 - offset : offset
}

function zoneAtOffset(offset: number | undefined): string | undefined {
  if (offset === undefined) return undefined
  if (offset === 0) return 'UTC'
  const minutes = Math.abs(offset) / MINUTE_MS
  const digits = (value: number) => String(Math.floor(value)).padStart(2, '0')
  // The database has names for whole hours only, and in them the sign is the other way round.
  const zone =
    minutes % 60 === 0
      ? `Etc/GMT${offset > 0 ? '-' : '+'}${minutes / 60}`
      : `${offset > 0 ? '+' : '-'}${digits(minutes / 60)}:${digits(minutes % 60)}`
  return zoneFormatter(zone) && zone
}
