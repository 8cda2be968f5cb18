import type { DashboardRange } from './figures/ranges.ts'

interface RangeWords {
  readonly id: DashboardRange
  readonly label: string
  /** Ends "received 3 emails …". */
  readonly phrase: string
}

const ALL_TIME: RangeWords = { id: 'all', label: 'All time', phrase: 'across your mailboxes' }

export const DASHBOARD_RANGES: readonly RangeWords[] = [
  { id: '7d', label: '7 days', phrase: 'in the last 7 days' },
  { id: '30d', label: '30 days', phrase: 'in the last 30 days' },
  ALL_TIME
]

export const INVITE_TIME: Intl.DateTimeFormatOptions = {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit'
}

export function rangeWords(range: DashboardRange): RangeWords {
  return DASHBOARD_RANGES.find(({ id }) => id === range) ?? ALL_TIME
}

export function plural(count: number, singular: string, pluralWord = `${singular}s`): string {
  return `${count} ${count === 1 ? singular : pluralWord}`
}

/** Joins those of the parts that are there. */
export function dotted(...parts: readonly (string | false | undefined)[]): string {
  return parts.filter(Boolean).join(' · ')
}

/** "You" is what a user without a name is called, and no way to greet them. */
export function greetingForHour(hour: number, name = ''): string {
  const greeting = hour < 12 ? 'Good morning' : hour < 18 ? 'Good afternoon' : 'Good evening'
  return ['', 'You'].includes(name.trim()) ? greeting : `${greeting}, ${name.trim()}`
}

export function formatRelativeSync(time: number | undefined, now: number): string {
  if (!time) return 'Not synced yet'
  const minutes = Math.floor((now - time) / 60_000)
  const hours = Math.floor(minutes / 60)
  if (minutes < 1) return 'Synced just now'
  if (hours < 1) return `Synced ${minutes}m ago`
  return hours < 24 ? `Synced ${hours}h ago` : `Synced ${Math.floor(hours / 24)}d ago`
}

/** Whether a bar of the chart has its day written under it. The last one always has, and needs room to its left. */
export function shouldShowAxisLabel(index: number, total: number): boolean {
  const following = total - 1 - index
  if (total <= 7 || index === 0 || following === 0) return true
  return total <= 14 ? index % 3 === 0 && following >= 2 : index % 6 === 0 && following >= 3
}
