/*
 * Subscribes the page to a calendar feed from a local host and measures turning to the next week
 * and typing in the search. The feed is generated as one text, published, and added through the
 * same dialog that a user would fill in. Both measurements need its events on screen, so they
 * start only after the first card has appeared. At the end the host is stopped and the page's
 * calendars are unsubscribed, even if a step failed.
 */
import type { Page } from 'playwright-core'
import { startCalendarHost } from '../e2e/servers/calendar-host.ts'
import { compare } from './compare.ts'
import { clickUntil, longestTask } from './measure.ts'

const EVENTS = 25_000
const EVENTS_A_WEEK = 200
const WEEK_MS = 7 * 24 * 3_600_000
const CARD = 'button[title^="Meeting"]'

/** A subscribed calendar with as many events as a feed may have. */
export async function benchCalendar(page: Page): Promise<void> {
  const host = await startCalendarHost()
  try {
    const url = host.publish('/full.ics', fullFeed())
    // `exact` counts for names given as strings; a pattern such as /^Calendar/ also matches a
    // button with more text after that word.
    const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
    await button(/^Calendar/).click()
    await button('Calendars').click()
    await button('Add calendar…').click()
    await page.getByLabel('Calendar address').fill(url)
    await page.keyboard.press('Enter')
    await page.getByRole('dialog', { name: 'Add calendar' }).waitFor({ state: 'detached' })
    await page.locator(CARD).first().waitFor()
    await page.waitForTimeout(1000)
    await benchWeeks(page)
  } finally {
    await host.stop()
    // Removes each calendar in the list, not just the one added here.
    await page.evaluate(async () => {
      for (const { id } of (await pelliwick?.calendars.list()) ?? []) await pelliwick?.calendars.unsubscribe(id)
    })
  }
}

async function benchWeeks(page: Page): Promise<void> {
  await compare({
    what: `The next week of a calendar with ${EVENTS} events`,
    unit: 'ms',
    bar: 50,
    async program() {
      await page.waitForTimeout(300)
      // The title of the 21st card stands for the week on screen. The clock stops when no card has
      // that title and there is some card, so neither the old week nor an empty one in between
      // counts as the next.
      const old = `${CARD}[title="${await page.locator(CARD).nth(20).getAttribute('title')}"]`
      return clickUntil(page.getByLabel('Next week'), `body:not(:has(${old})) ${CARD}`)
    }
  })
  const search = page.getByLabel('Search schedules and events')
  await compare({
    what: 'Typing in the calendar’s search',
    unit: 'ms',
    bar: 50,
    rounds: 3,
    async program() {
      // Emptying the field and the wait after it lie outside the measured task, so each round
      // types into an empty search.
      await search.fill('')
      await page.waitForTimeout(300)
      return longestTask(page, () => page.keyboard.type('room 1', { delay: 100 }))
    }
  })
}

/** Half of them are over, half to come. */
function fullFeed(): string {
  const now = Date.now()
  const events = Array.from({ length: EVENTS }, (_, number) => {
    // Events start 50.4 minutes apart, which makes 200 a week. Number 12,500 starts now, and
    // number 0 started 62.5 weeks ago.
    const start = new Date(now + ((number - EVENTS / 2) * WEEK_MS) / EVENTS_A_WEEK)
    return [
      'BEGIN:VEVENT',
      `UID:${number}@bench.example`,
      `DTSTART;TZID=Europe/Berlin:${start.toISOString().replace(/[-:]|\.\d+Z/g, '')}`,
      'DURATION:PT1H',
      `SUMMARY:Meeting ${number}`,
      `LOCATION:Room ${number % 50}`,
      'END:VEVENT'
    ]
  })
  // iCalendar wants its lines to end in CR LF, so the seven lines of each event are flattened into
  // one list before joining.
  return ['BEGIN:VCALENDAR', ...events.flat(), 'END:VCALENDAR'].join('\r\n')
}
