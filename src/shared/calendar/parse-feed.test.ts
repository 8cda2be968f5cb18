/*
 * Checks the reading of feeds from text to finished events, mostly through parseIcsFeed. Small
 * builders nest components into a calendar, so that each case spells out only the lines it is
 * about. Later tests cover what happens between events, zones that a feed defines itself, and the
 * hours at which clocks change. Where a zone matters, expected times are worked out by hand in UTC
 * or on the event's own clock.
 */
import { expect, test } from 'vitest'
import { parseIcs } from './calendar-invite.ts'
import { DAY_MS } from './day-numbers.ts'
import { MAX_FEED_EVENTS } from './feed-components.ts'
import { parseIcsFeed } from './parse-feed.ts'
import { wallToEpoch } from './time-zones.ts'

const HOUR_MS = 3_600_000
/**
 * On this day New York is still five hours behind UTC, so the start is 14:00 UTC and an end at
 * 15:00 UTC makes one hour.
 */
const START = 'DTSTART;TZID=America/New_York:20250301T090000'

/**
 * Reads the digits as if they were UTC, which is how wall-clock times are kept: a number of
 * milliseconds without a zone.
 */
const wall = (time: string) => Date.parse(`${time}Z`)
/**
 * The result is a single string, so a block can be passed as a line of another block.
 */
const block = (name: string, ...lines: string[]) => [`BEGIN:${name}`, ...lines, `END:${name}`].join('\r\n')
const calendar = (...parts: string[]) => block('VCALENDAR', ...parts)
const event = (...lines: string[]) => block('VEVENT', ...lines)
const events = (...parts: string[]) => parseIcsFeed(calendar(...parts)).events

// Excluded times end up on the start's clock, in ascending order: 13:00 UTC on 10 March is 09:00
// in New York, by then on summer time, and the bare date 5 March takes 09:00 from the start. The
// unreadable item between them costs only itself. Durations are kept within bounds, a negative one
// becoming 0 and an endless one 732 days.
test.each([
  [['DTSTART;VALUE=DATE:20250301'], { allDay: true, start: wall('2025-03-01T00:00'), duration: DAY_MS }],
  [['DTSTART:20250301', 'DTEND:20250304'], { duration: 3 * DAY_MS }],
  [[START, 'DTEND:20250301T150000Z'], { zone: 'America/New_York', duration: HOUR_MS }],
  [[START, 'DURATION:-PT1H'], { duration: 0 }],
  [[START, `DURATION:P${'9'.repeat(400)}D`], { duration: 732 * DAY_MS }],
  [['DTSTART:20250301T235960Z'], { zone: 'UTC', start: wall('2025-03-01T23:59:59') }],
  [[START, 'SUMMARY: \\n '], { title: 'Untitled event', uid: 'pelliwick-no-uid-0' }],
  [[START, 'SUMMARY:One\r\n\t two\r\n  three', 'SUMMARY:Later'], { title: 'One two three' }],
  [[START, 'SUMMARY:\u202egnihtemos\u202c else'], { title: 'gnihtemos else' }],
  [[START, `SUMMARY:${'x\r\n '.repeat(8200)}x`, 'LOCATION:Here'], { title: 'Untitled event', location: 'Here' }],
  [[START, block('VALARM', 'SUMMARY:Alarm'), 'SUMMARY:Own'], { title: 'Own' }],
  [
    [START, 'EXDATE:20250310T130000Z', 'EXDATE;VALUE=DATE:20250305,nonsense'],
    { exdates: [wall('2025-03-05T09:00'), wall('2025-03-10T09:00')] }
  ],
  [
    [START, `DESCRIPTION:<p>${'x'.repeat(6000)} https://zoom.us/j/1.</p>`],
    { description: 'x'.repeat(5000), meetingUrl: 'https://zoom.us/j/1' }
  ],
  [
    [START, 'DESCRIPTION:<a href="https://teams.microsoft.com/l/1?a=1&amp;b=2">Click here to join</a>'],
    { description: 'Click here to join', meetingUrl: 'https://teams.microsoft.com/l/1?a=1&b=2' }
  ]
])('an event of %j', (lines, expected) => {
  // Only the fields named in a case are compared, but the array around them also demands that
  // exactly one event comes out.
  expect(events(event(...lines))).toMatchObject([expected])
})

test('an event without a real start, or whose text breaks off, is dropped', () => {
  // February has no 30th, and hour 24 isn't read as the next midnight.
  expect(events(event('DTSTART:20250230'), event('DTSTART:20250301T240000'))).toEqual([])
  expect(parseIcsFeed(`BEGIN:VCALENDAR\nBEGIN:VEVENT\n${START}`).events).toEqual([])
})

test('a feed says when it has more events than are read', () => {
  const many = Array.from({ length: MAX_FEED_EVENTS }, () => event('DTSTART:20250301')).join('\n')
  // The key is absent, not false, when all events were read.
  expect(parseIcsFeed(calendar(many))).not.toHaveProperty('truncated')
  const { events, truncated } = parseIcsFeed(calendar(many, event('DTSTART:20250301')))
  expect([events.length, truncated]).toEqual([MAX_FEED_EVENTS, true])
})

test('the newest copy wins, and moved and cancelled occurrences leave their series', () => {
  const series = (uid: string, ...lines: string[]) => event(`UID:${uid}`, START, 'RRULE:FREQ=DAILY', ...lines)
  const override = (uid: string, slot: string, ...lines: string[]) =>
    event(`UID:${uid}`, 'DTSTART:20250401T100000Z', `RECURRENCE-ID:${slot}`, ...lines)
  // The slot 14:00 UTC is 09:00 in New York, which is how it finds its place in the series
  // although the moved copy is itself written in UTC. The newer series stands before the older
  // one, so it can't win just by coming last. Cancelling series b also takes away its override.
  expect(
    events(
      override('a', '20250302T140000Z', 'SUMMARY:Moved'),
      series('a', 'SEQUENCE:2', 'SUMMARY:New'),
      series('a', 'SEQUENCE:1', 'SUMMARY:Old'),
      override('a', '20250303T140000Z', 'STATUS:CANCELLED'),
      series('b', 'STATUS:CANCELLED'),
      override('b', '20250302T140000Z')
    )
  ).toMatchObject([
    { title: 'Moved', recurrenceId: wall('2025-03-02T09:00') },
    { title: 'New', exdates: [wall('2025-03-02T09:00'), wall('2025-03-03T09:00')] }
  ])
})

/**
 * The hour is told on the clock in force before the change, that of `from`. Without a rule the
 * zone keeps a single offset all year.
 */
const observance = (name: string, from: string, to: string, hour: string, rule?: string, year = '1601') =>
  block(
    name,
    `DTSTART:${year}0101T${hour}0000`,
    `TZOFFSETFROM:${from}`,
    `TZOFFSETTO:${to}`,
    ...(rule ? [`RRULE:FREQ=YEARLY;${rule}`] : [])
  )

// Each case gives the UTC time of 12:00 in January and in July. In Australia January is summer: at
// +11:00 noon is 01:00 UTC, and in July, at +10:00, it is 02:00. In the last case the standard
// offset of +01:00 holds in July too, which gives 11:00 and not the 10:00 of its daylight rule.
test.each([
  ['no offset from UTC', [observance('STANDARD', '-0000', '-0000', '00')], '12:00', '12:00'],
  ['whole hours', [observance('STANDARD', '+0200', '+0200', '00')], '10:00', '10:00'],
  ['half hours', [observance('STANDARD', '-0330', '-0330', '00')], '15:30', '15:30'],
  [
    'the rules of America',
    [
      observance('STANDARD', '-0400', '-0500', '02', 'BYDAY=1SU;BYMONTH=11'),
      observance('DAYLIGHT', '-0500', '-0400', '02', 'BYDAY=2SU;BYMONTH=3')
    ],
    '17:00',
    '16:00'
  ],
  [
    'the rules of Australia',
    [
      observance('STANDARD', '+1100', '+1000', '03', 'BYDAY=1SU;BYMONTH=4'),
      observance('DAYLIGHT', '+1000', '+1100', '02', 'BYDAY=1SU;BYMONTH=10')
    ],
    '01:00',
    '02:00'
  ],
  [
    'the rules of two eras',
    [
      observance('STANDARD', '-0400', '-0500', '02', 'BYDAY=1SU;BYMONTH=11', '2007'),
      observance('DAYLIGHT', '-0500', '-0400', '02', 'BYDAY=2SU;BYMONTH=3', '2007'),
      observance('STANDARD', '-0400', '-0500', '02', 'BYDAY=-1SU;BYMONTH=10', '1987'),
      observance('DAYLIGHT', '-0500', '-0400', '02', 'BYDAY=1SU;BYMONTH=4', '1987')
    ],
    '17:00',
    '16:00'
  ],
  [
    'rules that no zone has',
    [
      observance('STANDARD', '+0200', '+0100', '03', 'BYDAY=1MO;BYMONTH=9'),
      observance('DAYLIGHT', '+0100', '+0200', '02', 'BYDAY=1MO;BYMONTH=5')
    ],
    '11:00',
    '11:00'
  ]
])('a made-up zone with %s is understood in feeds and invitations alike', (_, observances, winter, summer) => {
  for (const [month, utc] of [
    ['01', winter],
    ['07', summer]
  ]) {
    // Tokyo is there to expose a zone that wasn't understood: noon would then be 03:00 UTC. The
    // definition follows the events that use it, and its name is quoted in one place and escaped
    // in the other, yet both must match.
    const text = calendar(
      'X-WR-TIMEZONE:Asia/Tokyo',
      event(`DTSTART;TZID="Made up, by: hand":2026${month}15T120000`),
      event('DTSTART:20260101'),
      block('VTIMEZONE', 'TZID:Made up\\, by: hand', ...observances)
    )
    const [{ start = 0, zone = undefined } = {}] = parseIcsFeed(text).events
    const expected = wall(`2026-${month}-15T${utc}`)
    // A feed's event keeps its wall-clock time and zone and has to be converted, while an
    // invitation already gives a moment.
    expect([wallToEpoch(start, zone), parseIcs(text)?.start]).toEqual([expected, expected])
  }
})

test('times without a zone, or with one that nothing explains, take that of the feed', () => {
  const parts = [event('DTSTART:20250301T090000'), event('DTSTART;TZID=Nowhere:20250301T090000')]
  expect(events('X-WR-TIMEZONE:Europe/Paris', ...parts).map(({ zone }) => zone)).toEqual([
    'Europe/Paris',
    'Europe/Paris'
  ])
  // With no zone for the feed either, the events have no such key at all.
  expect(events(...parts).filter((each) => 'zone' in each)).toEqual([])
})

// On 9 March 02:30 doesn't exist; it is read with the summer offset of four hours, as 06:30 UTC.
// On 2 November 01:30 comes twice, and the first is meant, at 05:30 UTC.
test.each([
  ['2025-03-09T01:59', '2025-03-09T06:59'],
  ['2025-03-09T02:30', '2025-03-09T06:30'],
  ['2025-03-09T03:00', '2025-03-09T07:00'],
  ['2025-11-02T01:30', '2025-11-02T05:30'],
  ['2025-11-02T02:00', '2025-11-02T07:00']
])('on the day when the clocks of New York change, %s is %s in UTC', (time, utc) => {
  expect(wallToEpoch(wall(time), 'America/New_York')).toBe(wall(utc))
})
