/*
 * Checks `normalizeCalendarUrl` with two tables: typed addresses with the feed address they
 * become, and refused ones with a part of the sentence shown to the user.
 */
import { expect, test } from 'vitest'
import { normalizeCalendarUrl } from './calendar-url.ts'

// The two `.html` cases differ in their host: the ending is rewritten for Outlook and left alone
// elsewhere.
test.each([
  ['  WEBCAL://Club.Example/a.ics ', 'https://club.example/a.ics'],
  ['club.example:443/a.ics#today', 'https://club.example/a.ics'],
  ['http://club.example', 'http://club.example/'],
  [
    'https://calendar.google.com/calendar/embed?src=team%40example.com&ctz=UTC',
    'https://calendar.google.com/calendar/ical/team%40example.com/public/basic.ics'
  ],
  ['www.google.com/calendar/ical/a/private-1/basic.ics', 'https://www.google.com/calendar/ical/a/private-1/basic.ics'],
  ['outlook.live.com/owa/1/Calendar.HTML?x=1', 'https://outlook.live.com/owa/1/Calendar.ics?x=1'],
  ['club.example/calendar.html', 'https://club.example/calendar.html']
])('"%s" is the feed at %s', (typed, url) => {
  expect(normalizeCalendarUrl(typed)).toEqual({ url })
})

// The long address passes the first length check and fails the second, since each `ü` takes six
// characters once percent-encoded.
test.each([
  [' ', 'Enter the calendar’s address.'],
  ['file:///etc/passwd', 'starts with https://'],
  ['mailto:nobody', 'such as https://…'],
  ['https://:secret@club.example/', 'Remove the user name and password'],
  [`club.example/${'ü'.repeat(1000)}`, 'too long'],
  ['calendar.google.com/calendar/u/0/r', 'not to a calendar feed. In Google Calendar']
])('address %# is refused', (typed, sentence) => {
  expect(normalizeCalendarUrl(typed)).toEqual({ error: expect.stringContaining(sentence) })
})
