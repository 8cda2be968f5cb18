import { eachDayOfInterval, endOfMonth, endOfWeek, format, startOfDay, startOfMonth, startOfWeek } from 'date-fns'

export const CALENDAR_VIEWS = ['day', 'week', 'month'] as const
export type CalendarView = (typeof CALENDAR_VIEWS)[number]

/** The midnights of the days that a view shows. Weeks run from Sunday to Saturday, and a month shows whole ones. */
export function calendarDays(date: number, view: CalendarView): number[] {
  if (view === 'day') return [startOfDay(date).getTime()]
  const start = startOfWeek(view === 'week' ? date : startOfMonth(date))
  const end = endOfWeek(view === 'week' ? date : endOfMonth(date))
  return eachDayOfInterval({ start, end }).map(Number)
}

export function dateKey(date: number): string {
  return format(date, 'yyyy-MM-dd')
}

/** "09:05". Put together by hand, as a busy week needs a thousand of them. */
export function clockTime(epoch: number): string {
  const date = new Date(epoch)
  return [date.getHours(), date.getMinutes()].map((value) => String(value).padStart(2, '0')).join(':')
}

/** As the clock shows them, also on a day that is longer or shorter than others. */
export function minutesOfDay(epoch: number): number {
  const date = new Date(epoch)
  return date.getHours() * 60 + date.getMinutes()
}
