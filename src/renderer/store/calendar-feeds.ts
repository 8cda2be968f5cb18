import type { CalendarFeed } from '../../shared/calendar/calendar-feed.ts'
import { type CachedFeed, db } from './database.ts'
import { sharedLiveQuery } from './use-live-query.ts'

export async function saveFeed(calendarId: string, { events, truncated }: CalendarFeed, fetchedAt: number) {
  await db.calendarFeeds.put({ calendarId, events, fetchedAt, ...(truncated && { truncated }) })
}

export function deleteFeeds(calendarIds: readonly string[]): Promise<void> {
  return db.calendarFeeds.bulkDelete([...calendarIds])
}

/** When each calendar's feed was downloaded. Read from the index: the rows may be megabytes each. */
export async function fetchTimes(): Promise<ReadonlyMap<string, number>> {
  const times = new Map<string, number>()
  await db.calendarFeeds.orderBy('fetchedAt').eachKey((fetchedAt, { primaryKey }) => {
    times.set(primaryKey, Number(fetchedAt))
  })
  return times
}

/** The cached feeds by calendar id. Of those that it has seen, only the ones saved since are read again. */
export const cachedFeeds = sharedLiveQuery(async (): Promise<ReadonlyMap<string, CachedFeed>> => {
  const seen = cachedFeeds.getSnapshot()
  const feeds = new Map<string, CachedFeed>()
  for (const [id, fetchedAt] of await fetchTimes()) {
    const feed = seen?.get(id)?.fetchedAt === fetchedAt ? seen.get(id) : await db.calendarFeeds.get(id)
    if (feed) feeds.set(id, feed)
  }
  return feeds
})
