/*
 * Tests subscriptions, downloads and the feed cache together, against the demo bridge and a real
 * database in the browser. Several tests hold back one answer of the bridge, let another change
 * overtake it, and then check that the late answer does no harm. Bridge, store and database are
 * shared, so each test starts by emptying them.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createDemoBridge } from '../../demo/demo-bridge.ts'
import { getBridge, provideDemoBridge } from '../../state/bridge.ts'
import { cachedFeeds, fetchTimes, saveFeed } from '../../store/calendar-feeds.ts'
import { db } from '../../store/database.ts'
import { updatePrefs } from '../../store/preferences.ts'
import { clearDatabase } from '../../testing/clear-database.ts'
import { until } from '../../testing/until.ts'
import { loadCalendars, subscribeCalendar, unsubscribeCalendar, updateCalendar } from './calendar-actions.ts'
import { listedCalendar, useCalendars } from './calendars-store.ts'
import { hiddenIds } from './hidden-calendars.ts'
import { startCalendarSync } from './keep-feeds-fresh.ts'
import { CALENDAR_STALE_MS, refreshCalendar, refreshSettled, refreshStaleCalendars } from './refresh-feeds.ts'

provideDemoBridge(createDemoBridge)
const bridge = getBridge().calendars
const EMPTY = { events: [] }

beforeEach(async () => {
  // The bridge outlives the single test, so its calendars go first; the list loaded last then
  // brings the store in line with it.
  for (const { id } of await bridge.list()) await bridge.unsubscribe(id)
  await clearDatabase()
  await loadCalendars()
})
afterEach(() => vi.restoreAllMocks())

const add = async (name: string) => (await subscribeCalendar({ url: `${name}.example` })).id
const cachedIds = () => db.calendarFeeds.toCollection().primaryKeys()

/** The next download waits until it is let go, and then brings an empty calendar. */
function holdDownload(): () => void {
  const { promise, resolve } = Promise.withResolvers<typeof EMPTY>()
  // Only the next download is held. Those after it reach the demo bridge as usual.
  vi.spyOn(bridge, 'fetch').mockReturnValueOnce(promise)
  return () => resolve(EMPTY)
}

test('a list that was asked for before a calendar was added does not take it away', async () => {
  const { promise, resolve } = Promise.withResolvers<[]>()
  vi.spyOn(bridge, 'list').mockReturnValueOnce(promise)
  // The list is asked for here but answered only after the calendar was added, so the empty answer
  // is out of date when it comes.
  const loading = loadCalendars()
  const id = await add('a')
  resolve([])
  await loading
  expect([listedCalendar(id)?.id, await cachedIds()]).toEqual([id, [id]])
})

test('a calendar that is removed during its download leaves nothing behind', async () => {
  const id = await add('a')
  const letGo = holdDownload()
  // The order matters: refreshCalendar calls fetch before its first await, so it is the one that
  // takes the held download.
  const work = [refreshCalendar(id), unsubscribeCalendar(id)]
  // Once the calendar has left the list, download() drops the feed that arrives and clears the
  // status.
  await until(() => !listedCalendar(id))
  letGo()
  await Promise.all(work)
  expect([await cachedIds(), useCalendars.getState().status.size]).toEqual([[], 0])
})

test('a download of the old address does not land after the new one', async () => {
  const id = await add('a')
  const letGo = holdDownload()
  const work = [refreshCalendar(id), updateCalendar({ id, url: 'b.example' })]
  // The bridge must know the new address before the old download ends, or the two would not
  // overlap.
  await until(async () => (await bridge.list())[0]?.host === 'b.example')
  letGo()
  await Promise.all(work)
  // The held download brings no events, so four of them can only come from the new address. None
  // would mean that the old one was written last.
  expect((await db.calendarFeeds.get(id))?.events).toHaveLength(4)
})

test('only feeds that are missing, old or from an earlier address are downloaded', async () => {
  const [, missing, old, moved] = [await add('fresh'), await add('missing'), await add('old'), await add('moved')]
  // Zero lets age alone decide for the others, while the moved one has an address newer than its
  // feed.
  useCalendars.setState(({ calendars }) => ({
    calendars: calendars?.map((one) => ({ ...one, addressChangedAt: one.id === moved ? Date.now() : 0 })) ?? []
  }))
  await db.calendarFeeds.delete(missing)
  // One millisecond past the limit is enough to be stale.
  await saveFeed(old, EMPTY, Date.now() - CALENDAR_STALE_MS - 1)
  // A minute is well within the limit of 15, so only the changed address makes this one stale.
  await saveFeed(moved, EMPTY, Date.now() - 60_000)
  const fetch = vi.spyOn(bridge, 'fetch')
  await refreshStaleCalendars(CALENDAR_STALE_MS)
  // The workers take from one iterator, so the calls come in the order of the list.
  expect(fetch.mock.calls.flat()).toEqual([missing, old, moved])
})

test('loading the list tidies the cache, and moves what the preference hides into the calendars', async () => {
  const id = await add('a')
  await saveFeed('gone', EMPTY, 1)
  await updatePrefs({ hiddenCalendars: ['gone', 'tasks', id] })
  await loadCalendars()
  // The unknown id leaves both cache and preference, the to-dos stay in the preference, and the
  // subscription carries the mark itself.
  expect([await cachedIds(), hiddenIds(), listedCalendar(id)?.hidden]).toEqual([[id], ['tasks'], true])
})

test('saving one feed does not read the others again', async () => {
  const [a, b] = [await add('a'), await add('b')]
  onTestFinished(cachedFeeds.subscribe(() => {}))
  const untouched = await until(() => cachedFeeds.getSnapshot()?.get(a))
  await saveFeed(b, EMPTY, 1)
  await until(() => cachedFeeds.getSnapshot()?.get(b)?.events.length === 0)
  await unsubscribeCalendar(b)
  await until(() => cachedFeeds.getSnapshot()?.size === 1)
  // toBe compares identity: an equal copy would mean that the feed was read again.
  expect(cachedFeeds.getSnapshot()?.get(a)).toBe(untouched)
})

test('feeds are downloaded again every half hour, and when the network is back', async () => {
  const id = await add('a')
  // The other timers stay real, so that waiting still works while the clock is moved by hand.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  const stop = startCalendarSync()
  onTestFinished(() => {
    stop()
    vi.useRealTimers()
  })
  const downloadsAfter = async (ms: number, then = () => {}) => {
    const due = Date.now() + ms
    vi.advanceTimersByTime(ms)
    then()
    // A feed carries the time its download began. The one before lies at least 20 minutes back, so
    // a time within the last minute must come from this step.
    await until(async () => ((await fetchTimes()).get(id) ?? 0) >= due - 60_000)
    await refreshSettled(id)
  }
  await downloadsAfter(30 * 60_000)
  await downloadsAfter(30 * 60_000)
  // After 20 minutes no tick is due, but the feed is past the 15 that backOnline allows.
  await downloadsAfter(20 * 60_000, () => window.dispatchEvent(new Event('online')))
})
