/*
 * Sorts the lines of a feed, in one pass, into those of the calendar, of its events and of its
 * time zones. A stack of open component names decides where a line belongs: BEGIN and END change
 * the stack, and other lines go by its innermost name. An event is handed over only when it
 * closes, so one whose text breaks off is dropped. The generator yields after each line, which
 * lets its caller spread the work.
 */
import { type ContentLine, parseContentLine, unfold } from './calendar-lines.ts'
import type { Steps } from './steps.ts'
import { ZoneCollector, type ZoneDefinition } from './zone-definitions.ts'

export const MAX_FEED_EVENTS = 25_000
const MAX_NESTING = 8
const MAX_EVENT_LINES = 400
const MAX_CALENDAR_LINES = 1000

/** A feed's lines by what they belong to. Those of alarms and other parts inside an event are left out. */
export interface FeedComponents {
  readonly calendar: readonly ContentLine[]
  readonly events: readonly (readonly ContentLine[])[]
  readonly zones: ReadonlyMap<string, ZoneDefinition>
  /** It has more events than these. */
  readonly truncated: boolean
}

export function* readComponents(text: string): Steps<FeedComponents> {
  const calendar: ContentLine[] = []
  const events: ContentLine[][] = []
  const zones = new ZoneCollector()
  const open: string[] = []
  let event: ContentLine[] | undefined
  let truncated = false

  const begin = (component: string) => {
    if (open.length >= MAX_NESTING) return
    if (component === 'VEVENT' && !open.includes('VEVENT')) {
      if (events.length < MAX_FEED_EVENTS) event = []
      else truncated = true
    }
    zones.begin(component)
    open.push(component)
  }

  /** Also closes whatever was left open inside. */
  const end = (component: string) => {
    // With VCALENDAR, VEVENT and VALARM open, END:VEVENT closes the last two; an END that matches
    // nothing closes nothing.
    const depth = open.lastIndexOf(component)
    const closed = depth === -1 ? [] : open.splice(depth)
    if (closed.includes('VTIMEZONE')) zones.end()
    if (closed.includes('VEVENT') && event) {
      events.push(event)
      event = undefined
    }
  }

  const add = (line: ContentLine) => {
    const inside = open.at(-1)
    // Only the innermost component counts, so an alarm's SUMMARY can't become that of the event.
    if (inside === 'VEVENT' && event && event.length < MAX_EVENT_LINES) event.push(line)
    else if (inside === 'VCALENDAR' && calendar.length < MAX_CALENDAR_LINES) calendar.push(line)
    else zones.add(inside, line)
  }

  for (const unfolded of unfold(text)) {
    const line = parseContentLine(unfolded)
    if (line?.name === 'BEGIN') begin(line.value.trim().toUpperCase())
    else if (line?.name === 'END') end(line.value.trim().toUpperCase())
    else if (line) add(line)
    yield
  }
  return { calendar, events, zones: zones.definitions, truncated }
}
