/*
 * Writes an iCalendar feed with four made-up events, placed relative to the current week so that
 * the calendar never looks out of date. Days are counted from Monday as 0, which makes 7 the
 * Monday after.
 */
import { addDays, format, set, startOfWeek } from 'date-fns'
import { DEMO_HOST, DEMO_ORGANIZER, firstWord } from './people.ts'

/** A team's calendar for the week that holds `now`, at whatever clock the user lives by. */
export function demoCalendarIcs(now: number): string {
  // By default startOfWeek gives Sunday at midnight, so one day is added. On a Sunday this means
  // the next day's Monday, not the one six days back.
  const monday = addDays(startOfWeek(now), 1)
  // No Z and no time zone at the end, so 9:30 is 9:30 wherever the reader is. The seconds stay 00
  // from midnight.
  const localTime = (day: number, hours: number, minutes: number) =>
    format(set(addDays(monday, day), { hours, minutes }), "yyyyMMdd'T'HHmmss")
  // For all-day events, whose DTEND is the first day after: 7 to 10 covers Monday to Wednesday.
  const localDate = (day: number) => format(addDays(monday, day), 'yyyyMMdd')
  const event = (slug: string, ...lines: string[]) => [
    'BEGIN:VEVENT',
    `UID:${slug}@${DEMO_HOST}`,
    ...lines,
    'END:VEVENT'
  ]

  // The format asks for CRLF line ends, and for a backslash before commas in texts, hence the
  // doubled ones below.
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Pelliwick//Demo calendar//EN',
    'X-WR-CALNAME:Studio team',
    ...event(
      'stand-up',
      `DTSTART:${localTime(0, 9, 30)}`,
      `DTEND:${localTime(0, 9, 45)}`,
      'RRULE:FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR',
      'SUMMARY:Stand-up',
      'LOCATION:https://meet.google.com/demo-only-link',
      'DESCRIPTION:What is done\\, what is next\\, and what is in the way.'
    ),
    ...event(
      'review',
      `DTSTART:${localTime(2, 14, 0)}`,
      `DTEND:${localTime(2, 15, 30)}`,
      'SUMMARY:Design review',
      'LOCATION:Room Birch',
      'DESCRIPTION:We go through the new checkout.\\nBring your open questions.'
    ),
    ...event(
      'lunch',
      `DTSTART:${localTime(4, 12, 30)}`,
      `DTEND:${localTime(4, 13, 30)}`,
      `SUMMARY:Lunch with ${firstWord(DEMO_ORGANIZER.name)}`
    ),
    ...event(
      'offsite',
      `DTSTART;VALUE=DATE:${localDate(7)}`,
      `DTEND;VALUE=DATE:${localDate(10)}`,
      'SUMMARY:Team offsite'
    ),
    'END:VCALENDAR'
  ].join('\r\n')
}
