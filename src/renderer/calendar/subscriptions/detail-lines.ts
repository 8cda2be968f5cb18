/*
 * Turns the state of one calendar, and that of the account sync, into a short line of text and a
 * mark for errors. The functions change nothing and take the current time from the caller, so the
 * same input gives the same line.
 */
import type { AccountSyncStatus } from '../../../shared/account-sync.ts'
import type { Calendar } from '../../../shared/calendar/subscriptions.ts'
import { ago, updatedAgo } from '../../kit/formats.ts'
import type { CachedFeed } from '../../store/database.ts'
import type { FeedStatus } from './calendars-store.ts'

export interface DetailLine {
  readonly text: string
  readonly error?: true
}

export function calendarDetail(
  { host }: Calendar,
  status: FeedStatus | undefined,
  record: CachedFeed | undefined,
  now: number
): DetailLine {
  // The first case that holds wins. A running download comes before the error, since download()
  // keeps the last error in the status while it sets refreshing.
  if (status?.refreshing) return { text: `${host} · Updating…` }
  if (status?.error) return { text: status.error, error: true }
  if (!record) return { text: host }
  return { text: `${host} · ${updatedAgo(record.fetchedAt, now)}${record.truncated ? ' · Some events left out' : ''}` }
}

export function calendarSyncLine(status: AccountSyncStatus | null, now: number): DetailLine | undefined {
  switch (status?.state) {
    case 'signed-out':
      return { text: 'Sign in to your Pelliwick account to sync calendars across your devices.' }
    case 'unavailable':
      return { text: 'Your Pelliwick service doesn’t sync calendars.' }
    case 'syncing':
      return { text: 'Syncing calendars…' }
    case 'synced':
      return { text: ago('Synced', status.syncedAt, now) }
    case 'error':
      return SYNC_ERRORS[status.error]
    // A null status, before the main process has told, ends here and gives no line.
    default:
      return undefined
  }
}

export function syncsAcrossDevices(status: AccountSyncStatus | null): boolean {
  // A failed sync counts too: the account is signed in and will try again.
  return status?.state === 'syncing' || status?.state === 'synced' || status?.state === 'error'
}

const SYNC_ERRORS = {
  limit: { text: 'Your Pelliwick account holds as many calendars as it can.', error: true },
  rate: { text: 'Pelliwick will sync your calendars again in a few minutes.' },
  failed: { text: 'Pelliwick couldn’t sync your calendars. It will try again.', error: true }
} as const
