import type { Calendar } from '../../../shared/calendar/subscriptions.ts'
import { useApp } from '../../state/app.ts'
import { readHiddenCalendars } from '../../state/preferences.ts'
import { updatePrefs } from '../../store/preferences.ts'

// A subscription is hidden in its own record, which syncs. The preference hides the calendar of the to-dos, and
// subscriptions that an earlier version put there.

/** The built-in calendar of the to-dos that have a date. */
export const TODOS_CALENDAR = 'tasks'

export function isCalendarHidden({ id, hidden }: Calendar, hiddenIds: readonly string[]): boolean {
  return hidden || hiddenIds.includes(id)
}

export function useHiddenIds(): readonly string[] {
  return useApp(({ prefs }) => prefs.hiddenCalendars)
}

export function hiddenIds(): readonly string[] {
  return useApp.getState().prefs.hiddenCalendars
}

export async function setHiddenId(calendarId: string, hidden: boolean): Promise<void> {
  const ids = hiddenIds()
  if (ids.includes(calendarId) === hidden) return
  const changed = hidden ? [...ids, calendarId] : ids.filter((id) => id !== calendarId)
  await updatePrefs({ hiddenCalendars: readHiddenCalendars(changed) })
}
