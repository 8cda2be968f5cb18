import { format } from 'date-fns'

const MINUTE_MS = 60_000
const MINUTES_PER_DAY = 1440

/** How long ago something happened, such as "Synced 5 min ago". */
export function ago(what: string, at: number, now: number): string {
  const minutes = Math.floor((now - at) / MINUTE_MS)
  if (minutes < 1) return `${what} just now`
  if (minutes < 60) return `${what} ${minutes} min ago`
  if (minutes < MINUTES_PER_DAY) return `${what} ${Math.floor(minutes / 60)} h ago`
  return `${what} ${format(at, 'MMM d')}`
}

export function updatedAgo(fetchedAt: number, now: number): string {
  return ago('Updated', fetchedAt, now)
}
