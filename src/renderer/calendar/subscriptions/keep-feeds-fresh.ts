/*
 * Loads the list of calendars and downloads stale feeds at the start, on a timer and when the
 * network is back, and passes sync events from the bridge into the store. Each path ends in
 * refreshStaleCalendars, which decides by age what to download. Failures are logged, so none of
 * them ends the timer.
 */
import type { CalendarSyncEvent } from '../../../bridge/calendars.ts'
import { getBridge } from '../../state/bridge.ts'
import { loadCalendars } from './calendar-actions.ts'
import { useCalendars } from './calendars-store.ts'
import {
  CALENDAR_REFRESH_MINUTES,
  CALENDAR_STALE_MS,
  logRefreshFailure,
  refreshStaleCalendars
} from './refresh-feeds.ts'

const CALENDAR_REFRESH_MS = CALENDAR_REFRESH_MINUTES * 60_000
/** A little less than the period, or what the last tick downloaded would just miss this one. */
const TICK_STALE_MS = CALENDAR_REFRESH_MS - 60_000

/** Keeps the list of calendars and their feeds fresh, and answers what ends that. */
export function startCalendarSync(): () => void {
  const bridge = getBridge().calendars
  let stopped = false

  const run = async (maxAge: number) => {
    try {
      if (useCalendars.getState().calendars === null) await loadCalendars()
      // Loading the list can outlast the caller, so a stop in the meantime keeps new downloads
      // from starting.
      if (!stopped) await refreshStaleCalendars(maxAge)
    } catch (error) {
      logRefreshFailure(error)
    }
  }
  const backOnline = () => {
    void run(CALENDAR_STALE_MS)
    bridge.sync().catch((error: unknown) => console.error('[calendars] Could not sync the calendars.', error))
  }

  void run(CALENDAR_STALE_MS)
  void refreshSyncStatus()
  const stopEvents = bridge.onSyncEvent((event) => void applySyncEvent(event))
  // A tick takes feeds older than 29 minutes. One whose download began 10 seconds after the last
  // tick is 29:50 old, which a limit of 30 would skip until the next tick.
  const timer = setInterval(() => void run(TICK_STALE_MS), CALENDAR_REFRESH_MS)
  window.addEventListener('online', backOnline)
  return () => {
    stopped = true
    stopEvents()
    clearInterval(timer)
    window.removeEventListener('online', backOnline)
  }
}

export async function refreshSyncStatus(): Promise<void> {
  try {
    useCalendars.getState().setSync(await getBridge().calendars.syncStatus())
  } catch (error) {
    console.error('[calendars] Could not read how calendar sync goes.', error)
  }
}

async function applySyncEvent({ status, calendarsChanged }: CalendarSyncEvent): Promise<void> {
  // The status is kept even when the list is unchanged.
  useCalendars.getState().setSync(status)
  if (!calendarsChanged) return
  try {
    await loadCalendars()
    await refreshStaleCalendars(CALENDAR_STALE_MS)
  } catch (error) {
    console.error('[calendars] Could not update the calendars another device changed.', error)
  }
}
