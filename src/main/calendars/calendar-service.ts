import { randomUUID } from 'node:crypto'
import type { SubscribeCalendarInput, UpdateCalendarInput } from '../../bridge/calendars.ts'
import type { CalendarFeed } from '../../shared/calendar/calendar-feed.ts'
import { checkedUrl } from '../../shared/calendar/calendar-url.ts'
import {
  CALENDAR_REMOVED_MESSAGE,
  type Calendar,
  DUPLICATE_CALENDAR_MESSAGE,
  editCalendar,
  MAX_CALENDARS,
  newCalendar,
  TOO_MANY_CALENDARS_MESSAGE
} from '../../shared/calendar/subscriptions.ts'
import { singleFlightByKey } from '../../shared/single-flight.ts'
import { UserFacingError } from '../../shared/user-facing-error.ts'
import { SYNC_KEY } from '../account-sync/sync-client.ts'
import type { JsonStore } from '../storage/json-store.ts'
import { type CalendarSettings, CalendarStore, type Secrets } from './calendar-store.ts'
import { CalendarSync, type CalendarSyncOptions } from './calendar-sync.ts'
import { type DownloadOptions, downloadFeed } from './download-feed.ts'
import { type StoredCalendar, shownCalendar } from './stored-calendars.ts'

const LOST_ADDRESS_MESSAGE =
  'Pelliwick can’t read this calendar’s saved address anymore. Remove the calendar and add it again.'

export interface CalendarServiceOptions extends DownloadOptions {
  readonly store: JsonStore<CalendarSettings>
  readonly secrets: Secrets
  readonly sync: CalendarSyncOptions
  readonly now?: () => number
  readonly createId?: () => string
}

/**
 * The user's calendar subscriptions. Their addresses never leave it but to be downloaded and synced. The list
 * may change during any download, so everything is checked again after one.
 */
export class CalendarService {
  readonly sync: CalendarSync
  private readonly options: CalendarServiceOptions
  private readonly store: CalendarStore
  private readonly now: () => number

  constructor(options: CalendarServiceOptions) {
    this.options = options
    this.store = new CalendarStore(options.store, options.secrets)
    this.now = options.now ?? Date.now
    this.sync = new CalendarSync(this.store, options.sync, this.now)
  }

  list(): Calendar[] {
    return this.store.calendars().map(shownCalendar)
  }

  async subscribe(input: SubscribeCalendarInput): Promise<{ calendar: Calendar; feed: CalendarFeed }> {
    const url = checkedUrl(input.url)
    this.checkRoom(url)
    const feed = await this.download(url)
    this.checkRoom(url)

    const id = (this.options.createId ?? randomUUID)()
    const calendar = newCalendar(id, input, { url, name: feed.name, at: this.now() }, this.store.calendars())
    this.put({ ...calendar, version: 0, edits: 1 }, url)
    return { calendar, feed }
  }

  async update(input: UpdateCalendarInput): Promise<{ calendar: Calendar; feed?: CalendarFeed }> {
    const { id } = input
    const current = this.find(id)
    const url = input.url?.trim() ? checkedUrl(input.url) : undefined
    if (url === undefined || url === this.store.address(id)) {
      const edited = editCalendar(current, input)
      const changed = edited.name !== current.name || edited.color !== current.color || edited.hidden !== current.hidden
      if (changed) this.put({ ...edited, edits: edited.edits + 1 })
      return { calendar: shownCalendar(edited) }
    }

    this.checkUnique(url, id)
    const feed = await this.download(url)
    const moved = editCalendar(this.find(id), input, { url, name: feed.name, at: this.now() })
    this.checkUnique(url, id)
    this.put({ ...moved, edits: moved.edits + 1 }, url)
    return { calendar: shownCalendar(moved), feed }
  }

  unsubscribe(id: string): void {
    const calendars = this.store.calendars()
    const others = calendars.filter((calendar) => calendar.id !== id)
    if (others.length < calendars.length) {
      // Whatever its version: the account may have it from a push whose answer never arrived.
      const state = SYNC_KEY.test(id) ? this.store.syncState() : undefined
      this.store.save(others, state && { ...state, removals: [...new Set([...state.removals, id])] })
      this.sync.runSoon()
    }
    this.store.setAddress(id, null)
  }

  /** The calendar's feed as it is now; those who ask at once share one download. */
  readonly fetch = singleFlightByKey(async (id: string): Promise<CalendarFeed> => {
    const url = this.store.address(this.find(id).id)
    if (url !== null) return this.download(url)
    this.store.assertAddressesReadable()
    throw new UserFacingError(LOST_ADDRESS_MESSAGE)
  })

  private download(url: string): Promise<CalendarFeed> {
    return downloadFeed(url, this.options)
  }

  private find(id: string): StoredCalendar {
    const calendar = this.store.calendars().find((each) => each.id === id)
    if (!calendar) throw new UserFacingError(CALENDAR_REMOVED_MESSAGE)
    return calendar
  }

  private checkRoom(url: string): void {
    if (this.store.calendars().length >= MAX_CALENDARS) throw new UserFacingError(TOO_MANY_CALENDARS_MESSAGE)
    this.checkUnique(url)
  }

  private checkUnique(url: string, exceptId?: string): void {
    const taken = this.store.calendars().some(({ id }) => id !== exceptId && this.store.address(id) === url)
    if (taken) throw new UserFacingError(DUPLICATE_CALENDAR_MESSAGE)
  }

  /** Stores the calendar, and its address where that is new: both or neither. */
  private put(calendar: StoredCalendar, newUrl?: string): void {
    const { id } = calendar
    const oldUrl = this.store.address(id)
    if (newUrl !== undefined) this.store.setAddress(id, newUrl)
    try {
      this.store.save([...this.store.calendars().filter((each) => each.id !== id), calendar])
    } catch (error) {
      if (newUrl !== undefined) this.store.setAddress(id, oldUrl)
      throw error
    }
    this.sync.runSoon()
  }
}
