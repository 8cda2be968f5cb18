/*
 * Keeps calendar subscriptions in a map by id and gives each the same generated feed. Checks and
 * edits go through the shared subscription rules, so the preview refuses what those refuse.
 * Methods that change something run their checks first and write to the map last, so a failed call
 * leaves the list untouched.
 */
import type { Bridge } from '../../bridge/bridge.ts'
import type { AccountSyncStatus } from '../../shared/account-sync.ts'
import { checkedUrl } from '../../shared/calendar/calendar-url.ts'
import { parseIcsFeed } from '../../shared/calendar/parse-feed.ts'
import {
  CALENDAR_REMOVED_MESSAGE,
  type Calendar,
  DUPLICATE_CALENDAR_MESSAGE,
  editCalendar,
  MAX_CALENDARS,
  newCalendar,
  TOO_MANY_CALENDARS_MESSAGE
} from '../../shared/calendar/subscriptions.ts'
import { demoCalendarIcs } from './demo-calendar-ics.ts'

interface Subscription {
  readonly calendar: Calendar
  readonly url: string
}

/** Subscriptions by the desktop's rules, in memory; every address leads to the same made-up calendar. */
export function createDemoCalendars(now: () => number, getAccount: Bridge['ai']['getAccount']): Bridge['calendars'] {
  const subscriptions = new Map<string, Subscription>()
  // Counts up and never down. Ids taken from the map's size could repeat: with two calendars and
  // the first removed, the next would get the second one's id.
  let created = 0

  const list = () => [...subscriptions.values()].map(({ calendar }) => calendar)
  // Asks for the time on each download, so a page left open into a new week gets that week's
  // events.
  const download = () => parseIcsFeed(demoCalendarIcs(now()))
  const find = (id: string) => {
    const found = subscriptions.get(id)
    if (!found) throw new Error(CALENDAR_REMOVED_MESSAGE)
    return found
  }
  // Compares addresses after checkedUrl, so both sides have to have passed through it.
  const checkUnique = (url: string) => {
    if ([...subscriptions.values()].some((each) => each.url === url)) throw new Error(DUPLICATE_CALENDAR_MESSAGE)
  }
  const status = async (): Promise<AccountSyncStatus> =>
    (await getAccount()).signedIn ? { state: 'synced', syncedAt: now() } : { state: 'signed-out' }

  return {
    list: async () => list(),
    async subscribe(input) {
      const url = checkedUrl(input.url)
      checkUnique(url)
      if (subscriptions.size >= MAX_CALENDARS) throw new Error(TOO_MANY_CALENDARS_MESSAGE)
      const feed = download()
      const calendar = newCalendar(`demo-calendar-${++created}`, input, { url, name: feed.name, at: now() }, list())
      subscriptions.set(calendar.id, { calendar, url })
      return { calendar, feed }
    },
    async update(input) {
      const current = find(input.id)
      // A missing or blank address means that only other fields are edited.
      const url = input.url?.trim() ? checkedUrl(input.url) : current.url
      const moved = url !== current.url
      // Only for a new address, as the calendar would otherwise clash with itself.
      if (moved) checkUnique(url)
      const feed = moved ? download() : undefined
      // An unmoved calendar passes no feed details, and the answer then leaves out the feed too.
      const calendar = editCalendar(current.calendar, input, feed && { url, name: feed.name, at: now() })
      subscriptions.set(calendar.id, { calendar, url })
      return { calendar, ...(feed && { feed }) }
    },
    async unsubscribe(id) {
      subscriptions.delete(id)
    },
    async fetch(id) {
      // Called only for its error on an unknown id; unsubscribe, in contrast, accepts one
      // silently.
      find(id)
      return download()
    },
    sync: status,
    syncStatus: status,
    // Only the page itself changes this list.
    onSyncEvent: () => () => {}
  }
}
