/*
 * Checks recurrence from the text of a rule to the dates it gives, so that parsing and expansion
 * are tested together. A helper builds an event at 09:00 and another prints its starts as dates,
 * which keeps the tables short.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { eventStarts, lastStart } from './event-starts.ts'
import { parseIcsFeed } from './parse-feed.ts'

const wall = (date: string) => Date.parse(`${date}Z`)

function event(start: string, ...lines: string[]) {
  const text = ['BEGIN:VCALENDAR', 'BEGIN:VEVENT', `DTSTART:${start}T090000`, ...lines, 'END:VEVENT'].join('\n')
  const [parsed] = parseIcsFeed(text).events
  if (!parsed) throw new Error('The event was dropped.')
  return parsed
}

const dates = (starts: readonly number[]) =>
  starts.map((start) => new Date(start).toISOString().slice(0, 10).replaceAll('-', '')).join(' ')

// The start counts even where the rule wouldn't pick it: Monday 3 March uses up one of four,
// leaving three for Tuesdays and Thursdays. Days that a month lacks are skipped, so a series from
// 31 January goes on in March.
test.each([
  ['WEEKLY;BYDAY=TU,TH;COUNT=4', '20250303 20250304 20250306 20250311'],
  ['WEEKLY;INTERVAL=2;COUNT=4;BYDAY=TU,SU;WKST=MO', '19970805 19970810 19970819 19970824'],
  ['WEEKLY;INTERVAL=2;COUNT=4;BYDAY=TU,SU;WKST=SU', '19970805 19970817 19970819 19970831'],
  ['MONTHLY;COUNT=4', '20250131 20250331 20250531 20250731'],
  ['MONTHLY;BYMONTHDAY=-1;COUNT=3', '20240131 20240229 20240331'],
  ['MONTHLY;BYDAY=MO,TU,WE,TH,FR;BYSETPOS=-1;COUNT=4', '20250228 20250331 20250430 20250530'],
  ['MONTHLY;BYDAY=MO,WE;BYSETPOS=2;COUNT=3', '20250304 20250305 20250407'],
  ['MONTHLY;BYDAY=FR;BYMONTHDAY=13;COUNT=3', '19980213 19980313 19981113'],
  ['MONTHLY;INTERVAL=2;BYDAY=1SU,-1SU;COUNT=4', '19970907 19970928 19971102 19971130'],
  ['YEARLY;COUNT=3', '20240229 20280229 20320229'],
  ['YEARLY;BYDAY=20MO;COUNT=2', '19970519 19980518'],
  ['YEARLY;BYMONTH=11;BYDAY=4TH;COUNT=2', '20241128 20251127'],
  ['YEARLY;BYMONTH=2;BYMONTHDAY=30;COUNT=2', '20250101'],
  ['YEARLY;COUNT=2', '00500601 00510601'],
  ['DAILY;BYDAY=SA,SU;UNTIL=19700103', '19691227 19691228 19700103'],
  ['DAILY;COUNT=-1;UNTIL=20250303', '20250301 20250302 20250303'],
  ['DAILY;UNTIL=20240101T000000Z', '20250101']
])('FREQ=%s gives %s', (rule, expected) => {
  // The first expected date doubles as the start of the series.
  const series = event(expected.slice(0, 8), `RRULE:FREQ=${rule}`)
  expect(dates(eventStarts(series, wall('0001-01-01T00:00'), wall('2100-01-01T00:00')))).toBe(expected)
  // Parsing has already turned the count into an end date.
  expect(series.rule).not.toHaveProperty('count')
})

test.each(['America/New_York', 'Europe/Berlin', 'Asia/Tokyo'])(
  'whole days until a midnight in Berlin end alike in %s',
  (zone) => {
    vi.stubEnv('TZ', zone)
    // This also runs when the test fails, so the zone can't leak into the next one.
    onTestFinished(() => void vi.unstubAllEnvs())
    const text = 'BEGIN:VEVENT\nDTSTART;VALUE=DATE:20260816\nRRULE:FREQ=DAILY;UNTIL=20260817T220000Z\nEND:VEVENT'
    const [series] = parseIcsFeed(`BEGIN:VCALENDAR\n${text}`).events
    // The end, 22:00 UTC on 17 August, is midnight of the 18th in Berlin; where the clock shows
    // another hour, rounding to the nearest UTC midnight gives the 18th too.
    expect(series && dates(eventStarts(series, 0, Infinity))).toBe('20260816 20260817 20260818')
  }
)

test.each([
  'DAILY;INTERVAL=3',
  'WEEKLY;INTERVAL=3;BYDAY=SU,WE;WKST=TH',
  'MONTHLY;INTERVAL=5;BYDAY=-1FR',
  'YEARLY;INTERVAL=2;BYMONTH=1,7'
])('skipping ahead in FREQ=%s finds what walking there finds', (rule) => {
  const series = event('20200115', `RRULE:FREQ=${rule}`)
  const to = wall('2027-01-01T00:00')
  // An infinite `from` rules out skipping, so this walks from the first period and serves as the
  // measure.
  const all = eventStarts(series, -Infinity, to)
  // Steps of 11 days land at changing points within the intervals, and noon leaves out a start at
  // 09:00 that day.
  for (let from = wall('2024-01-01T12:00'); from < to; from += 11 * 86_400_000) {
    expect(eventStarts(series, from, to)).toEqual(all.filter((start) => start >= from))
  }
})

test.each([
  'HOURLY',
  'YEARLY;BYYEARDAY=1',
  'MONTHLY;BYDAY=0MO',
  'YEARLY;BYDAY=54MO',
  'YEARLY;BYMONTH=13',
  'MONTHLY;BYMONTHDAY=1,,2',
  'DAILY;INTERVAL=1.5',
  'DAILY;COUNT=0',
  'DAILY;UNTIL=soon'
])('FREQ=%s leaves a single event', (rule) => {
  expect(event('20250301', `RRULE:FREQ=${rule}`).rule).toBeUndefined()
})

test('extra dates are added, and excluded ones are matched by the minute after the cut', () => {
  const series = event(
    '20250301',
    'RRULE:FREQ=DAILY;COUNT=3',
    'RDATE;VALUE=PERIOD:20250401T090000/PT1H',
    'EXDATE:20250301T090020,20250302T090040'
  )
  // Seconds are rounded: 09:00:20 excludes 1 March, but 09:00:40 counts as 09:01 and leaves 2
  // March in.
  expect(dates(eventStarts(series, 0, Infinity))).toBe('20250302 20250303 20250401')
  // The limit keeps 1 and 2 March, and only then is the first excluded, so one is left.
  expect(dates(eventStarts(series, 0, Infinity, 2))).toBe('20250302')
  expect(lastStart(series)).toBe(wall('2025-04-01T09:00'))
})
