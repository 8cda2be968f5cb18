import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { type LaunchOptions, launch } from './desktop.ts'
import { SERVICE_PASSWORD, startAiService } from './servers/ai-service.ts'
import { GOOGLE_FEED, ICLOUD_FEED, OUTLOOK_FEED } from './servers/calendar-feeds.ts'
import { type CalendarHost, startCalendarHost } from './servers/calendar-host.ts'

let host: CalendarHost
beforeEach(async () => {
  host = await startCalendarHost()
})
afterEach(() => host.stop())

/** The calendar view of a user in New York, on Wednesday, 12 March 2025. */
async function openCalendar({ env, ...options }: LaunchOptions = {}) {
  const launched = await launch({ ...options, env: { ...env, TZ: 'America/New_York' } })
  onTestFinished(launched.close)
  const { page } = launched
  await page.clock.setFixedTime('2025-03-12T10:20:00-04:00')
  // The page reads its clock again.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  // Shown once the preferences are loaded, which would close a sidebar that was opened before.
  await page.getByText('Add an account to get started.').waitFor()
  if (!options.userData) await button(page, /^Show sidebar/).click()
  await button(page, /^Calendar/).click()
  await button(page, 'Today').waitFor()
  return launched
}

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

const packed = (text: string) => () => new Response(gzipSync(text), { headers: { 'Content-Encoding': 'gzip' } })
const redirect = (location: string) => () => new Response('', { status: 301, headers: { location } })

async function subscribe(page: Page, url: string): Promise<void> {
  await button(page, 'Calendars').click()
  await button(page, 'Add calendar…').click()
  await page.getByLabel('Calendar address').fill(url)
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'Add calendar' }).waitFor({ state: 'detached' })
}

async function choose(page: Page, calendar: string, item: string): Promise<void> {
  await button(page, `Options for ${calendar}`).click()
  await page.getByRole('menuitem', { name: item }).click()
}

/** The cards of the grid, by their tooltips. */
const cards = (page: Page) =>
  page.locator('button[title*=" · "]').evaluateAll((all) => all.map((card) => card.getAttribute('title')))

test('events of Google, Outlook and iCloud show at the hour of the user, across both clock changes', async () => {
  const { page, desktop } = await openCalendar()
  const moved = host.publish('/family.ics', ICLOUD_FEED)
  await subscribe(page, host.publish('/google.ics', GOOGLE_FEED))
  await subscribe(page, host.publish('/outlook.ics', packed(OUTLOOK_FEED)))
  await subscribe(page, host.publish('/old.ics', redirect(moved)))

  await button(page, /^Planning/).click()
  await expect.poll(() => page.getByRole('dialog', { name: 'Planning' }).innerText()).toContain('roof terrace')
  await button(page, 'Join meeting').click()
  await expect.poll(() => desktop.opened).toEqual(['https://meet.google.com/abc-defg-hij'])

  await button(page, 'Month').click()
  await expect
    .poll(() => cards(page))
    .toEqual([
      'Planning · Tuesday, March 4 · 09:00 – 10:00',
      'Call Oma · Sunday, March 9 · 15:00 – 16:00',
      'Planning · Tuesday, March 11 · 10:00 – 11:00',
      'Pune review · Wednesday, March 12 · 22:30 – 23:30',
      'Office closed · Friday, March 14 · All day',
      'Planning · Wednesday, March 19 · 12:00 – 13:00',
      'Call Oma · Sunday, March 23 · 15:00 – 16:00',
      'Freight call · Thursday, March 27 · 11:00 – 11:30',
      'Planning · Tuesday, April 1 · 09:00 – 10:00',
      'Freight call · Thursday, April 3 · 10:00 – 10:30'
    ])

  await button(page, 'Calendars').click()
  await page.getByRole('checkbox', { name: 'Berlin office' }).click()
  await page.getByLabel('Search schedules and events').fill('CALL')
  await expect.poll(() => cards(page)).toHaveLength(4)
})

test('a feed that fails says why and keeps its events, also after a restart without its server', async () => {
  const first = await openCalendar()
  await subscribe(first.page, host.publish('/private-8f3a.ics', GOOGLE_FEED))
  await expect.poll(() => cards(first.page)).toHaveLength(2)

  await button(first.page, 'Calendars').click()
  const brokenOff = () => {
    const body = new ReadableStream({
      start: (stream) => stream.enqueue(Buffer.from(GOOGLE_FEED.slice(0, 200))),
      pull: (stream) => void setTimeout(() => stream.error(new Error('cut')), 50)
    })
    return new Response(body)
  }
  for (const [answer, sentence] of [
    [() => new Response('', { status: 503 }), 'The calendar server had a problem (error 503). Try again later.'],
    [redirect('http://['), 'Pelliwick couldn’t reach the calendar server.'],
    [packed(' '.repeat(17 * 1024 * 1024)), 'This calendar is too large for Pelliwick (over 16 MB).'],
    [redirect('/private-8f3a.ics'), 'Pelliwick couldn’t reach the calendar server.'],
    [brokenOff, 'The calendar download stopped before it finished. Try again.'],
    [redirect('file:///etc/passwd'), 'Pelliwick couldn’t reach the calendar server.']
  ] as const) {
    host.publish('/private-8f3a.ics', answer)
    await choose(first.page, 'Berlin office', 'Refresh')
    await first.page.getByText(sentence).waitFor()
  }
  expect(await cards(first.page)).toHaveLength(2)
  await first.desktop.act('quit')
  await first.desktop.ended()
  await host.stop()

  const { page, desktop } = await openCalendar({ userData: first.desktop.userData })
  await expect.poll(() => cards(page)).toHaveLength(2)
  await button(page, 'Calendars').click()
  await choose(page, 'Berlin office', 'Refresh')
  await page.getByText('Pelliwick couldn’t reach the calendar server.').waitFor()
  expect(await cards(page)).toHaveLength(2)
  expect(first.desktop.log() + desktop.log()).not.toContain('private-8f3a')
})

test('two installations with one account agree after two syncs each', async () => {
  const service = await startAiService()
  onTestFinished(service.stop)
  const credentials = { email: service.addUser('mara@example.com').email, password: SERVICE_PASSWORD }
  const [{ page: desk }, { page: laptop }] = [
    await openCalendar({ env: service.env }),
    await openCalendar({ env: service.env })
  ]
  const syncTwice = async () => {
    for (const page of [desk, laptop, desk, laptop]) await page.evaluate(() => window.pelliwick?.calendars.sync())
  }
  await subscribe(desk, host.publish('/google.ics', GOOGLE_FEED))
  await subscribe(laptop, host.publish('/google.ics', GOOGLE_FEED))
  await subscribe(laptop, host.publish('/family.ics', ICLOUD_FEED))
  for (const page of [desk, laptop]) await page.evaluate((given) => window.pelliwick?.ai.signIn(given), credentials)
  await syncTwice()
  for (const page of [desk, laptop]) await expect.poll(() => cards(page)).toHaveLength(3)

  await button(desk, 'Calendars').click()
  await desk.getByText(/^Synced /).waitFor()
  await choose(desk, 'Berlin office', 'Remove…')
  await desk.getByRole('alertdialog').getByText('here and on your other devices').waitFor()
  await button(desk, 'Remove').click()
  await expect.poll(() => cards(desk)).toHaveLength(1)
  await syncTwice()
  await expect.poll(() => cards(laptop)).toEqual(['Call Oma · Sunday, March 9 · 15:00 – 16:00'])
})

test('a schedule made in a free hour shows whatever was filtered, and the next morning shows its own day', async () => {
  const { page } = await openCalendar()
  await button(page, 'Done').click()
  await page.getByLabel('Search schedules and events').fill('tax')
  await button(page, 'Add schedule on Mar 12 at 08:00').click()
  await page.getByRole('dialog', { name: 'New schedule' }).waitFor()
  await page.keyboard.type('Sign the lease\n')
  await expect.poll(() => cards(page)).toEqual(['Sign the lease · Mar 12, 08:00'])

  await button(page, 'Day').click()
  await page.clock.setFixedTime('2025-03-13T07:00:00-04:00')
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await page.getByRole('heading', { name: 'Thursday, March 13' }).waitFor()
})

test('by keyboard alone a calendar is added, and a schedule made in a slot, moved, done and deleted', async () => {
  const { page } = await openCalendar()
  const focused = () =>
    page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent)
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  /** Answers how many stops it took. */
  const tabTo = async (name: string, key = 'Tab') => {
    for (let stops = 1; stops < 40; stops++) {
      await press(key)
      if ((await focused())?.startsWith(name)) return stops
    }
    throw new Error(`The Tab key doesn't reach "${name}".`)
  }
  const isFocused = (name: string) => expect.poll(focused).toContain(name)
  const row = () => page.getByRole('row', { name: /Sign the lease/ })

  await tabTo('Calendars')
  await press('Enter')
  await tabTo('Add calendar…')
  await press('Enter')
  await page.getByRole('dialog', { name: 'Add calendar' }).waitFor()
  await page.keyboard.type(`${host.publish('/family.ics', ICLOUD_FEED)}\n`)
  await isFocused('Calendars')

  await tabTo('Add schedule on Mar 12 at 09:00')
  await press('ArrowRight', 'ArrowDown', 'ArrowDown', 'Enter')
  await page.getByRole('dialog', { name: 'New schedule' }).waitFor()
  await page.keyboard.type('Sign the lease\n')
  await isFocused('Add schedule on Mar 13 at 11:00')
  await expect.poll(() => row().innerText()).toMatch(/Active.*Mar 13, 2025\s+11:00/s)

  expect(await tabTo('Call Oma')).toBe(1)
  await press('Enter')
  await page.getByRole('dialog', { name: 'Call Oma' }).waitFor()
  await press('Escape')
  await isFocused('Call Oma')

  await tabTo('Sign the lease')
  await press('Enter')
  await page.getByRole('dialog', { name: 'Edit schedule' }).waitFor()
  await press('End', '!', 'Tab', 'Tab', 'ArrowDown', 'ArrowDown', 'Enter')
  await expect.poll(() => cards(page)).toContain('Sign the lease! · Mar 11, 11:00')
  expect(await row().innerText()).toContain('Overdue')

  await tabTo('Mark “Sign the lease!” as done')
  await press('Space')
  await page.getByText('A little room to breathe').waitFor()
  await tabTo('Done')
  await press('Enter')
  await tabTo('Schedule options')
  await press('Enter')
  await isFocused('Mark as not done')
  await press('ArrowDown')
  await isFocused('Delete schedule')
  await press('Enter')
  await row().waitFor({ state: 'detached' })
  expect(await cards(page)).toHaveLength(1)
})
