import type { CalendarFeed } from '../../../shared/calendar/calendar-feed.ts'
import { getBridge } from '../../state/bridge.ts'
import { fetchTimes, saveFeed } from '../../store/calendar-feeds.ts'
import { calendarErrorMessage, type FeedStatus, listedCalendar, useCalendars } from './calendars-store.ts'

export const CALENDAR_REFRESH_MINUTES = 30
export const CALENDAR_STALE_MS = 900_000
const WITH_MAIL_STALE_MS = 300_000
const PARALLEL_DOWNLOADS = 4

const SAVE_FAILED_MESSAGE =
  'Pelliwick couldn’t save this calendar’s events on this device. It will try again at the next update.'

/** The download under way for each calendar; none of them fails. */
const refreshing = new Map<string, Promise<void>>()

/** Downloads the calendar again. A failure becomes its status, and it keeps the events that it had. */
export async function refreshCalendar(calendarId: string, again = true): Promise<void> {
  const running = refreshing.get(calendarId)
  if (running) return running
  const startedAt = Date.now()
  const task = download(calendarId, startedAt).finally(() => refreshing.delete(calendarId))
  refreshing.set(calendarId, task)
  await task
  const movedMeanwhile = (listedCalendar(calendarId)?.addressChangedAt ?? 0) > startedAt
  if (again && movedMeanwhile) await refreshCalendar(calendarId, false)
}

/** Whoever writes a calendar's feed waits for this, or an older download could land after it. */
export async function refreshSettled(calendarId: string): Promise<void> {
  await refreshing.get(calendarId)
}

/** Downloads those whose cached feed is missing, older than `maxAge`, or from an earlier address. */
export async function refreshStaleCalendars(maxAge: number): Promise<void> {
  const { calendars } = useCalendars.getState()
  if (!calendars?.length) return
  const times = await fetchTimes()
  const oldest = Date.now() - maxAge
  const stale = calendars
    .filter(({ id, addressChangedAt }) => (times.get(id) ?? -Infinity) < Math.max(oldest, addressChangedAt))
    .values()
  // The workers share one iterator, so each takes the next calendar that is left.
  const work = async () => {
    for (const { id } of stale) await refreshCalendar(id)
  }
  await Promise.all(Array.from({ length: PARALLEL_DOWNLOADS }, work))
}

/** What a refresh of the mail does for the calendars. Never fails. */
export function refreshCalendarsWithMail(): Promise<void> {
  return refreshStaleCalendars(WITH_MAIL_STALE_MS).catch(logRefreshFailure)
}

export function logRefreshFailure(error: unknown): void {
  console.error('[calendars] Could not update the subscribed calendars.', error)
}

/** Answers what is wrong with the calendar after that, if anything. */
export async function keepFeed(
  calendarId: string,
  feed: CalendarFeed,
  fetchedAt: number
): Promise<FeedStatus | undefined> {
  try {
    await saveFeed(calendarId, feed, fetchedAt)
    return undefined
  } catch (error) {
    console.error('[calendars] Could not save a calendar’s events.', error)
    return { error: SAVE_FAILED_MESSAGE }
  }
}

async function download(calendarId: string, startedAt: number): Promise<void> {
  const { status, setStatus } = useCalendars.getState()
  setStatus(calendarId, { ...status.get(calendarId), refreshing: true })
  const outcome = await getBridge()
    .calendars.fetch(calendarId)
    .then(
      (feed) => listedCalendar(calendarId) && keepFeed(calendarId, feed, startedAt),
      (error: unknown): FeedStatus => ({ error: calendarErrorMessage(error) })
    )
  setStatus(calendarId, listedCalendar(calendarId) && outcome)
}
