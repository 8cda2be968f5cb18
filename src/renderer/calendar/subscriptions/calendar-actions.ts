import type { SubscribeCalendarInput, UpdateCalendarInput } from '../../../bridge/calendars.ts'
import type { Calendar } from '../../../shared/calendar/subscriptions.ts'
import { getBridge } from '../../state/bridge.ts'
import { deleteFeeds, fetchTimes } from '../../store/calendar-feeds.ts'
import { listedCalendar, useCalendars } from './calendars-store.ts'
import { hiddenIds, setHiddenId, TODOS_CALENDAR } from './hidden-calendars.ts'
import { keepFeed, refreshSettled } from './refresh-feeds.ts'

/** Counts what the user has changed, so that a list which is older than a change can be told. */
let localChanges = 0

/** Reads the list from the main process, and drops what is kept here of calendars that are gone. */
export async function loadCalendars(): Promise<void> {
  const changes = localChanges
  const calendars = await getBridge().calendars.list()
  if (localChanges !== changes) return loadCalendars()
  useCalendars.getState().setCalendars(calendars)

  const cached = [...(await fetchTimes()).keys()]
  if (localChanges !== changes) return
  await deleteFeeds(cached.filter((id) => !listedCalendar(id)))
  await moveHiddenIntoCalendars()
}

export async function subscribeCalendar(input: SubscribeCalendarInput): Promise<Calendar> {
  const { calendar, feed } = await getBridge().calendars.subscribe(input)
  localChanges++
  // Before it is listed, or it would count as stale and be downloaded a second time.
  const status = await keepFeed(calendar.id, feed, Date.now())
  const { calendars, putCalendar, setStatus } = useCalendars.getState()
  if (calendars) putCalendar(calendar)
  else await loadCalendars().catch(() => putCalendar(calendar))
  setStatus(calendar.id, status)
  return calendar
}

export async function updateCalendar(input: UpdateCalendarInput): Promise<Calendar> {
  const { calendar, feed } = await getBridge().calendars.update(input)
  localChanges++
  const { putCalendar, setStatus } = useCalendars.getState()
  if (feed) {
    await refreshSettled(calendar.id)
    setStatus(calendar.id, await keepFeed(calendar.id, feed, Date.now()))
  }
  putCalendar(calendar)
  return calendar
}

export async function unsubscribeCalendar(calendarId: string): Promise<void> {
  await getBridge().calendars.unsubscribe(calendarId)
  localChanges++
  const { calendars, setCalendars, setStatus } = useCalendars.getState()
  setCalendars(calendars?.filter(({ id }) => id !== calendarId) ?? [])
  setStatus(calendarId, undefined)
  await refreshSettled(calendarId)
  await deleteFeeds([calendarId])
  await setHiddenId(calendarId, false)
}

export async function setCalendarHidden(calendarId: string, hidden: boolean): Promise<void> {
  const calendar = calendarId === TODOS_CALENDAR ? undefined : listedCalendar(calendarId)
  if (calendar && calendar.hidden !== hidden) await updateCalendar({ id: calendarId, hidden })
  if (!calendar || !hidden) await setHiddenId(calendarId, hidden)
}

/** One whose move fails stays in the preference, for the next try. */
async function moveHiddenIntoCalendars(): Promise<void> {
  for (const id of hiddenIds().filter((each) => each !== TODOS_CALENDAR)) {
    try {
      if (listedCalendar(id)?.hidden === false) await updateCalendar({ id, hidden: true })
      await setHiddenId(id, false)
    } catch (error) {
      console.error('[calendars] Could not move a hidden calendar into the calendar.', error)
    }
  }
}
