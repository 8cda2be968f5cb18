/*
 * Turns a feed's text into events in three stages: lines are sorted by component, events are built
 * one by one, and overrides are then settled against their series. The stages are chained as
 * generators, so a caller can take them step by step or have them finished in one go.
 */
import { type BuiltEvent, buildEvent } from './build-event.ts'
import type { CalendarFeed } from './calendar-feed.ts'
import { oneLineText } from './calendar-lines.ts'
import { readComponents } from './feed-components.ts'
import { resolveOverrides } from './resolve-overrides.ts'
import { finish, type Steps } from './steps.ts'
import { resolveTimeZone } from './time-zones.ts'
import { zoneResolver } from './zone-resolver.ts'

const MAX_NAME_CHARS = 200
const MAX_FEED_PERIODS = 1_000_000

/** The events of a subscribed calendar (RFC 5545). Never fails: what can't be read is left out. */
export function parseIcsFeed(text: string): CalendarFeed {
  return finish(parseIcsFeedInSteps(text))
}

export function* parseIcsFeedInSteps(text: string): Steps<CalendarFeed> {
  const { calendar, events, zones, truncated } = yield* readComponents(text)
  const property = (name: string) => calendar.find((line) => line.name === name)
  const name = oneLineText(property('X-WR-CALNAME'), MAX_NAME_CHARS)
  // This waits until all components are read, since a zone may be defined after the events that
  // use it.
  const resolveZone = zoneResolver(zones, resolveTimeZone(property('X-WR-TIMEZONE')?.value))
  const budget = { periods: MAX_FEED_PERIODS }

  const built: BuiltEvent[] = []
  for (const [index, lines] of events.entries()) {
    const event = yield* buildEvent(lines, index, resolveZone, budget)
    if (event) built.push(event)
    yield
  }
  // An empty name or a false flag leaves its key out.
  return { ...(name && { name }), events: yield* resolveOverrides(built, resolveZone), ...(truncated && { truncated }) }
}
