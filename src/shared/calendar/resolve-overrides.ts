import type { BuiltEvent } from './build-event.ts'
import type { ZoneResolver } from './calendar-dates.ts'
import type { CalendarEvent } from './calendar-feed.ts'
import { inEventZone } from './event-clock.ts'
import { uniqueAscending } from './event-starts.ts'
import type { Steps } from './steps.ts'

/**
 * Settles the events that share a UID: the newest copy of each wins, and an occurrence that was moved or
 * cancelled is taken out of its series. The moved ones come first, as events of their own.
 */
export function* resolveOverrides(built: readonly BuiltEvent[], resolveZone: ZoneResolver): Steps<CalendarEvent[]> {
  const masters = new Map<string, BuiltEvent>()
  const overrides = new Map<string, BuiltEvent>()
  for (const one of built) {
    const { event, replaces } = one
    if (!replaces) keepNewer(masters, event.uid, one)
    else keepNewer(overrides, [event.uid, replaces.wall, replaces.utc ? 'Z' : replaces.tzid].join('\n'), one)
    yield
  }

  const events: CalendarEvent[] = []
  const replaced = new Map<string, number[]>()
  for (const { event, cancelled, replaces } of overrides.values()) {
    const master = masters.get(event.uid)
    if (!replaces || master?.cancelled) continue
    const slot = inEventZone(replaces, master?.event ?? event, resolveZone)
    if (!replaced.has(event.uid)) replaced.set(event.uid, [])
    replaced.get(event.uid)?.push(slot)
    if (!cancelled) events.push({ ...event, recurrenceId: slot })
    yield
  }

  for (const { event, cancelled } of masters.values()) {
    if (cancelled) continue
    const exdates = uniqueAscending([...(event.exdates ?? []), ...(replaced.get(event.uid) ?? [])])
    events.push(exdates.length > 0 ? { ...event, exdates } : event)
    yield
  }
  return events
}

function keepNewer(kept: Map<string, BuiltEvent>, key: string, built: BuiltEvent): void {
  if (built.sequence >= (kept.get(key)?.sequence ?? -Infinity)) kept.set(key, built)
}
