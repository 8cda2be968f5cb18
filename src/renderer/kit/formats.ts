import { format, isSameDay, isSameYear, startOfDay, subDays } from 'date-fns'

const MINUTE_MS = 60_000
const JUST_NOW_MS = 5 * MINUTE_MS
const KB = 1024
const MB = KB * KB

/** `now` may be the last tick of a clock that ticks once a minute, and what came after it isn't the future. */
function isJustNow(time: number, now: number): boolean {
  return now - time > -MINUTE_MS && now - time < JUST_NOW_MS
}

function isYesterday(time: number, now: number): boolean {
  return isSameDay(time, subDays(now, 1))
}

/** The short time of a row in a list, on the 24-hour clock. */
export function formatListTime(time: number, now = Date.now()): string {
  if (isJustNow(time, now)) return 'Just now'
  if (isSameDay(time, now)) return format(time, 'H:mm')
  if (isYesterday(time, now)) return 'Yesterday'
  return format(time, isSameYear(time, now) ? 'MMM d' : 'yyyy/M/d')
}

/** Date and time of an open mail, on the 12-hour clock. */
export function formatReaderTime(time: number, now = Date.now()): string {
  if (isJustNow(time, now)) return 'Just now'
  if (isSameDay(time, now)) return format(time, 'h:mm a')
  if (isYesterday(time, now)) return `Yesterday ${format(time, 'h:mm a')}`
  return format(time, isSameYear(time, now) ? 'MMM d, h:mm a' : 'MMM d, yyyy, h:mm a')
}

export function formatDue(time: number, now = Date.now()): string {
  if (isSameDay(time, now)) return `Today, ${format(time, 'h:mm a')}`
  if (isSameDay(subDays(time, 1), now)) return `Tomorrow, ${format(time, 'h:mm a')}`
  return format(time, isSameYear(time, now) ? 'MMM d, h:mm a' : 'MMM d, yyyy, h:mm a')
}

/** The day and times of an event, such as "Tue, Mar 4 · 3:00–4:30 PM PT". */
export function formatEventRange(start: number, end: number, allDay: boolean): string {
  const day = format(start, 'EEE, MMM d')
  if (allDay) return `${day} · All day`
  const sameHalf = format(start, 'a') === format(end, 'a')
  const times = `${format(start, sameHalf ? 'h:mm' : 'h:mm a')}–${format(end, 'h:mm a')}`
  const zone = new Intl.DateTimeFormat('en-US', { timeZoneName: 'short' })
    .formatToParts(start)
    .find(({ type }) => type === 'timeZoneName')?.value
  return `${day} · ${times}${zone ? ` ${compactZone(zone)}` : ''}`
}

/** Four North American zones are better known without their season. */
export function compactZone(name: string): string {
  return name.replace(/^([PECM])[SD]T$/, '$1T')
}

export type DayGroup = 'Today' | 'Yesterday' | 'This week' | 'Earlier'

export function dayGroup(time: number, now = Date.now()): DayGroup {
  const midnight = startOfDay(now)
  if (time >= midnight.getTime()) return 'Today'
  if (time >= subDays(midnight, 1).getTime()) return 'Yesterday'
  return time >= subDays(midnight, 7).getTime() ? 'This week' : 'Earlier'
}

export function formatBytes(bytes: number): string {
  if (bytes < KB) return `${Math.max(0, Math.round(bytes))} B`
  if (bytes < MB) return `${Math.round(bytes / KB)} KB`
  const megabytes = bytes / MB
  return `${megabytes < 10 ? megabytes.toFixed(1) : Math.round(megabytes)} MB`
}

/** The text of a badge. */
export function formatCount(count: number): string {
  return count > 99 ? '99+' : String(count)
}

/** How long ago something happened, such as "Synced 5 min ago". */
export function ago(what: string, at: number, now: number): string {
  const minutes = Math.floor((now - at) / 60_000)
  if (minutes < 1) return `${what} just now`
  if (minutes < 60) return `${what} ${minutes} min ago`
  if (minutes < 24 * 60) return `${what} ${Math.floor(minutes / 60)} h ago`
  return `${what} ${format(at, 'MMM d')}`
}

export function updatedAgo(fetchedAt: number, now: number): string {
  return ago('Updated', fetchedAt, now)
}
