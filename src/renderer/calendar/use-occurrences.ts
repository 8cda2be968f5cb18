/*
 * Combines the cached feeds, the calendars and the hidden ids into the occurrences for the days
 * that a view shows, narrowed by a search.
 */
import { useMemo } from 'react'
import { addLocalDays } from '../../shared/calendar/calendar-dates.ts'
import { useSharedQuery } from '../mailbox/use-shared-query.ts'
import { cachedFeeds } from '../store/calendar-feeds.ts'
import { type CalendarView, calendarDays } from './calendar-days.ts'
import { type CalendarOccurrence, eventMatches, occurrencesOfCalendars } from './occurrences.ts'
import { useCalendars } from './subscriptions/calendars-store.ts'
import { isCalendarHidden, useHiddenIds } from './subscriptions/hidden-calendars.ts'

/** What the calendars that aren't hidden have on the days of a view. `query` is in lower case. */
export function useCalendarOccurrences(date: number, view: CalendarView, query: string): readonly CalendarOccurrence[] {
  const feeds = useSharedQuery(cachedFeeds)
  const calendars = useCalendars(({ calendars }) => calendars)
  const hiddenIds = useHiddenIds()
  const days = calendarDays(date, view)
  // The days are worked out anew on every render, so the memo below depends on these two numbers
  // and not on the array. They stay equal as long as the view covers the same days.
  const from = Math.min(...days)
  // Reaches to the start of the day after the last one, so that the whole last day is covered.
  const to = addLocalDays(Math.max(...days), 1)
  return useMemo(() => {
    // Until the calendars are there this is an empty list, and so nothing is shown.
    const shown = calendars?.filter((calendar) => !isCalendarHidden(calendar, hiddenIds)) ?? []
    const eventsOf = (calendarId: string) => {
      const events = feeds?.get(calendarId)?.events
      return query === '' ? events : events?.filter((event) => eventMatches(event, query))
    }
    return occurrencesOfCalendars(shown, eventsOf, from, to)
  }, [feeds, calendars, hiddenIds, from, to, query])
}
