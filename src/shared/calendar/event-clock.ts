/*
 * Brings a time written in some zone onto the wall clock of an event's start, so that all times of
 * one event can be compared as plain numbers.
 */
import type { TimeValue, ZoneResolver } from './calendar-dates.ts'
import { timeOfDay } from './day-numbers.ts'
import { epochToWall, wallToEpoch } from './time-zones.ts'

/** The clock of an event's start, by which all its other times are told. */
export interface EventClock {
  readonly start: number
  readonly allDay: boolean
  readonly zone?: string
}

export function zoneOfValue(value: TimeValue, resolveZone: ZoneResolver): string | undefined {
  if (value.allDay) return undefined
  return value.utc ? 'UTC' : resolveZone(value.tzid)
}

export function inEventZone(value: TimeValue, clock: EventClock, resolveZone: ZoneResolver): number {
  if (clock.allDay) return value.wall - timeOfDay(value.wall)
  // A bare date borrows the start's time of day: 5 March becomes 5 March 09:00.
  if (value.allDay) return value.wall + timeOfDay(clock.start)
  const zone = zoneOfValue(value, resolveZone)
  return zone === clock.zone ? value.wall : epochToWall(wallToEpoch(value.wall, zone), clock.zone)
}
