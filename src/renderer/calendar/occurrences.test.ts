/*
 * Checks the path from feed text to drawn boxes: small iCalendar texts go through the real parser,
 * become occurrences in a window, and end as labels or laid-out boxes. Moments are built in local
 * time, so the results depend on the time zone set before each test.
 */
import { format } from 'date-fns'
import { beforeEach, expect, test } from 'vitest'
import { parseIcsFeed } from '../../shared/calendar/parse-feed.ts'
import type { Calendar } from '../../shared/calendar/subscriptions.ts'
import { calendarDays } from './calendar-days.ts'
import { dayContents, layoutTimed } from './grid/day-layout.ts'
import { occurrenceWhen } from './grid/occurrence-when.ts'
import { calendarOccurrences, occurrencesOfCalendars } from './occurrences.ts'

// Set anew before each test, because the last one moves to another zone.
beforeEach(() => {
  process.env.TZ = 'Europe/Berlin'
})

/**
 * The code under test reads just the id, for keys and for looking up events.
 */
const calendar = (id: string) => ({ id }) as Calendar
const at = (date: string) => new Date(`${date}T00:00`).getTime()
/**
 * Spaces in a text become line breaks, so 'DTSTART:… DURATION:…' is two properties and a value
 * can't contain a space.
 */
const events = (...each: string[]) =>
  parseIcsFeed(
    `BEGIN:VCALENDAR\n${each.map((text) => `BEGIN:VEVENT\n${text.replaceAll(' ', '\n')}\nEND:VEVENT\n`).join('')}`
  ).events
/** The clocks go forward on the first night of it. */
const inWeek = (...each: string[]) =>
  calendarOccurrences(calendar('a'), events(...each), at('2025-03-29'), at('2025-04-05'))

// The window's edges are covered too: an event from 23:00 to 24:00 on March 28 ends just as the
// window begins and is left out, and so is a start at 00:00 on April 5. Kiritimati is 14 hours
// ahead of UTC, so 11:00 there on April 5 is 23:00 in Berlin the evening before.
test.each([
  ['DTSTART:20250329T220000 DURATION:PT8H', ['Sat, Mar 29, 22:00 – Sun, Mar 30, 06:00']],
  ['DTSTART:20250330 DTEND:20250402', ['March 30 – April 1 · All day']],
  ['DTSTART:20250330', ['Sunday, March 30 · All day']],
  ['DTSTART:20250301 DTEND:20250330', ['March 1 – 29 · All day']],
  ['DTSTART:20250401T220000 DURATION:PT2H', ['Tuesday, April 1 · 22:00 – 24:00']],
  ['DTSTART;TZID=Pacific/Kiritimati:20250405T110000', ['Friday, April 4 · 23:00']],
  ['DTSTART:20250329T000000 RDATE:20250405T000000', ['Saturday, March 29 · 00:00']],
  ['DTSTART:20250601T090000 RDATE:20250402T090000', ['Wednesday, April 2 · 09:00']],
  ['DTSTART:20250328T230000 DURATION:PT1H', []]
])('%s shows as %j', (event, expected) => {
  expect(inWeek(event).map(occurrenceWhen)).toEqual(expected)
})

test('where there is too much, the first calendars are complete', () => {
  const daily = events('DTSTART:20250101T090000 RRULE:FREQ=DAILY')
  const found = occurrencesOfCalendars(
    ['b', 'a', 'c'].map(calendar),
    () => daily,
    at('2025-03-01'),
    at('2025-03-04'),
    4
  )
  // Of the limit of 4, 'b' takes its three days, 'a' gets the one that is left and 'c' none.
  // Sorting comes afterwards: on March 1 both start at 09:00 for equally long, and the key puts
  // 'a' first.
  expect(found.map(({ calendar }) => calendar.id)).toEqual(['a', 'b', 'b', 'b'])
})

test('a day cuts what runs over midnight, and boxes that overlap share its width', () => {
  const week = inWeek(
    'DTSTART:20250331T220000 DURATION:PT4H',
    'DTSTART:20250401T090000 DURATION:PT1H',
    'DTSTART:20250401T093000 DURATION:PT90M',
    'DTSTART:20250401T100000 DURATION:PT10M',
    'DTSTART:20250401T110000 DURATION:PT23H',
    'DTSTART:20250401T120000 DURATION:PT24H'
  )
  const { allDay, timed } = dayContents(at('2025-04-01'), [], week)
  // The event of 24 hours goes to the all-day row, the one of 23 hours stays among the timed.
  expect(allDay).toHaveLength(1)
  // The ten minutes at 10:00 are drawn as half an hour, in lane 0, which is free again at 10. The
  // box at 11 starts as the last of that group ends, so it has the full width.
  expect(
    layoutTimed(timed).map(({ top, bottom, lane, lanes }) => `${top / 60}-${bottom / 60} ${lane}/${lanes}`)
  ).toEqual(['0-2 0/1', '9-10 0/2', '9.5-11 1/2', '10-10.5 0/2', '11-24 0/1'])
})

test('a month shows whole weeks, each day once, also where the clocks skip a midnight', () => {
  expect(['2026-02-10', '2025-03-10'].map((date) => calendarDays(at(date), 'month').length)).toEqual([28, 42])
  process.env.TZ = 'America/Santiago'
  const week = calendarDays(at('2025-09-10'), 'week').map((day) => format(day, 'd HH'))
  // On September 7 the clocks in Santiago go from 24:00 straight to 01:00, so that day begins at
  // 1. The following days must be back at midnight.
  expect(week).toEqual(['7 01', '8 00', '9 00', '10 00', '11 00', '12 00', '13 00'])
})
