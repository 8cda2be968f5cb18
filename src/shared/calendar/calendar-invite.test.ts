/*
 * Checks `parseIcs` on a whole calendar and on single properties, and `buildIcsReply` partly by
 * reading its answer back with `parseIcs`. Local dates depend on the computer's time zone, which
 * is therefore set to Berlin before each test. Expected moments are in UTC, so 09:00 local time
 * appears as 08:00 in winter and 07:00 in summer.
 */
import { beforeEach, expect, test } from 'vitest'
import { parseIcs } from './calendar-invite.ts'
import { buildIcsReply } from './invite-reply.ts'

beforeEach(() => {
  process.env.TZ = 'Europe/Berlin'
})

const calendar = (...event: readonly string[]) =>
  ['BEGIN:VCALENDAR', 'METHOD:REQUEST', 'BEGIN:VEVENT', ...event, 'END:VEVENT', 'END:VCALENDAR'].join('\r\n')
/**
 * Undefined passes through, because `toISOString` throws on an invalid date and some cases expect
 * no start at all.
 */
const iso = (epoch: number | undefined) => (epoch === undefined ? undefined : new Date(epoch).toISOString())

// The parts around the event hold traps: the time zone has a DTSTART of its own, the reminder a
// DESCRIPTION that comes before the event's, and a second event a SUMMARY. None of them may reach
// the result.
test('reads the first event of a calendar as an invitation', () => {
  const text = `BEGIN:VCALENDAR\r
METHOD: request \r
BEGIN:VTIMEZONE\r
TZID:W. Europe Standard Time\r
BEGIN:STANDARD\r
DTSTART:16010101T030000\r
END:STANDARD\r
END:VTIMEZONE\r
BEGIN:VEVENT\r
BEGIN:VALARM\r
DESCRIPTION:REMINDER\r
END:VALARM\r
ORGANIZER;CN="Ann: Sales, EU":MAILTO:ann@mail.test\r
ATTENDEE;CN=Bob;PARTSTAT=ACCEPTED:mailto:bob@mail.test\r
ATTENDEE;PARTSTAT=TENTATIVE;CN=Me:mailto:Me@mail.test\r
DESCRIPTION:Agenda\\, part 1\\nJoin at https://eu.zoom.us/j/1?pwd=2.\r
SUMMARY:Weekly re\r
 view\r
DTSTART;TZID="W. Europe Standard Time":20250701T093000\r
DTEND;TZID="W. Europe Standard Time":20250701T100000\r
UID: 42@mail.test \r
URL:https://mail.test/events/42\r
RECURRENCE-ID;TZID="W. Europe Standard Time":20250701T090000\r
SEQUENCE:3\r
END:VEVENT\r
BEGIN:VEVENT\r
SUMMARY:Another\r
END:VEVENT\r
END:VCALENDAR`
  // 09:30 in Berlin's summer is 07:30 UTC, and month 6 is July. The own address matches despite
  // its capital letter, and the link loses the full stop that ends the sentence.
  expect(parseIcs(text, 'me@mail.test')).toEqual({
    uid: '42@mail.test',
    title: 'Weekly review',
    start: Date.UTC(2025, 6, 1, 7, 30),
    end: Date.UTC(2025, 6, 1, 8),
    allDay: false,
    description: 'Agenda, part 1\nJoin at https://eu.zoom.us/j/1?pwd=2.',
    organizer: { name: 'Ann: Sales, EU', email: 'ann@mail.test' },
    meetingUrl: 'https://eu.zoom.us/j/1?pwd=2',
    method: 'REQUEST',
    sequence: 3,
    status: 'tentative',
    recurrenceId: '20250701T070000Z'
  })
})

// Newfoundland is 2.5 hours behind UTC in July, so 09:00 there is 11:30. Unknown zones fall back
// to the local clock; `constructor` makes sure that a name which plain objects inherit isn't taken
// for a zone.
test.each([
  ['DTSTART:20250301T090000Z', '2025-03-01T09:00:00.000Z'],
  ['DTSTART:20250301t0900', '2025-03-01T08:00:00.000Z'],
  ['DTSTART;TZID=Newfoundland Standard Time:20250701T090000', '2025-07-01T11:30:00.000Z'],
  ['DTSTART;TZID=/maker.test/v2/America/New_York:20250701T090000', '2025-07-01T13:00:00.000Z'],
  ['DTSTART;TZID=Nowhere/Land:20250701T090000', '2025-07-01T07:00:00.000Z'],
  ['DTSTART;TZID=constructor:20250701T090000', '2025-07-01T07:00:00.000Z'],
  // The clocks skip this hour.
  ['DTSTART;TZID=America/New_York:20250309T023000', '2025-03-09T06:30:00.000Z'],
  ['DTSTART;VALUE=DATE:20250301T090000', '2025-02-28T23:00:00.000Z'],
  ['DTSTART:20251301T090000Z', undefined],
  ['DTSTART:tomorrow', undefined]
])('%s begins at %s', (line, start) => {
  expect(iso(parseIcs(calendar(line))?.start)).toBe(start)
})

// Two days from 25 October last 49 hours and must still end at a midnight. The duration of 400
// digits overflows to Infinity, which leaves the end at the start.
test.each([
  // The night to 30 March has 23 hours here, the one to 26 October 25.
  [['DTSTART;VALUE=DATE:20250330'], '2025-03-30T22:00:00.000Z'],
  [['DTSTART;VALUE=DATE:20251025', 'DURATION:P2D'], '2025-10-26T23:00:00.000Z'],
  [['DTSTART;VALUE=DATE:20250330', 'DTEND;VALUE=DATE:20250401'], '2025-03-31T22:00:00.000Z'],
  [['DTSTART:20250301T090000Z'], '2025-03-01T09:00:00.000Z'],
  [['DTSTART:20250301T090000Z', 'DTEND:soon', 'DURATION:PT1H30M'], '2025-03-01T10:30:00.000Z'],
  [['DTSTART:20250301T090000Z', `DURATION:P${'9'.repeat(400)}D`], '2025-03-01T09:00:00.000Z']
])('%s ends at %s', (lines, end) => {
  expect(iso(parseIcs(calendar(...lines))?.end)).toBe(end)
})

// Hosts that only begin with a known name, or carry it as a user name, give no link. The last case
// unwraps the real address from the `url` parameter.
test.each([
  ['LOCATION:Room 1 (https://meet.google.com/abc)', 'https://meet.google.com/abc'],
  ['LOCATION:https://zoom.us/j/1?pwd=aからご参加ください', 'https://zoom.us/j/1?pwd=a'],
  ['LOCATION:http://meet.google.com/abc', undefined],
  ['LOCATION:https://zoom.us.mail.test/j/1 https://zoom.us@mail.test/', undefined],
  [
    'DESCRIPTION:Join: <https://eu.safelinks.protection.outlook.com/ap/t/?url=https%3A%2F%2Fteams.microsoft.com%2Fl%2F1%3Fa%3D1&data=05>',
    'https://teams.microsoft.com/l/1?a=1'
  ]
])('%s is held at %s', (line, url) => {
  expect(parseIcs(calendar('DTSTART:20250301', line))?.meetingUrl).toBe(url)
})

test('an answer survives every kind of text', () => {
  // Holds separators, a backslash before an n, a real line break and characters of 3 and 4 octets,
  // which folding must not split.
  const title = `Lunch; dinner, \\n or\nboth ${'会議🍜'.repeat(50)}`
  const invite = {
    uid: '1',
    title,
    start: 0,
    end: 0,
    allDay: false,
    method: 'REQUEST',
    sequence: 2,
    status: 'accepted'
  } as const
  // The reply drops the quotes and the line break; if the break stayed, `ATTENDEE:x` would become
  // a property of its own.
  const organizer = { name: 'Ann: "Sales"', email: 'ann@mail.test\r\nATTENDEE:x' }
  const reply = buildIcsReply({ ...invite, organizer }, { name: 'Me', email: 'me@mail.test' }, 'declined')

  // Lines are limited in octets, not characters, hence the encoding before counting.
  const octets = reply.split('\r\n').map((line) => new TextEncoder().encode(line).length)
  expect(Math.max(...octets)).toBeLessThanOrEqual(75)
  expect(parseIcs(reply, 'me@mail.test')).toEqual({
    ...invite,
    organizer: { name: 'Ann: Sales', email: 'ann@mail.testATTENDEE:x' },
    method: 'REPLY',
    status: 'declined'
  })
})

test('an answer names the dates and the occurrence that the invitation named', () => {
  // The fixed last argument sets DTSTAMP, so that the whole reply can be compared.
  const answerTo = (...lines: readonly string[]) => {
    const invite = parseIcs(calendar(...lines))
    return invite && buildIcsReply(invite, { email: 'me@mail.test' }, 'accepted', Date.UTC(2025, 0, 2)).split('\r\n')
  }
  // Without a DTEND the day ends at the next midnight, 31 March. The empty last piece comes from
  // the line break that closes the reply.
  expect(answerTo('UID:7', 'DTSTART;VALUE=DATE:20250330', 'RECURRENCE-ID;VALUE=DATE:20250323')).toEqual([
    'BEGIN:VCALENDAR',
    'PRODID:-//Pelliwick//EN',
    'VERSION:2.0',
    'CALSCALE:GREGORIAN',
    'METHOD:REPLY',
    'BEGIN:VEVENT',
    'UID:7',
    'RECURRENCE-ID;VALUE=DATE:20250323',
    'SEQUENCE:0',
    'DTSTAMP:20250102T000000Z',
    'DTSTART;VALUE=DATE:20250330',
    'DTEND;VALUE=DATE:20250331',
    'SUMMARY:Untitled event',
    'ATTENDEE;PARTSTAT=ACCEPTED:mailto:me@mail.test',
    'END:VEVENT',
    'END:VCALENDAR',
    ''
  ])
  expect(answerTo('DTSTART:20250330T090000Z', 'RECURRENCE-ID:20250330T080000Z')).toContain(
    'RECURRENCE-ID:20250330T080000Z'
  )
})
