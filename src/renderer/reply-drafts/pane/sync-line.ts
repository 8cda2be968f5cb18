import type { AccountSyncStatus } from '../../../shared/account-sync.ts'
import { ago } from '../../kit/formats.ts'

interface SyncLine {
  readonly text: string
  readonly error: boolean
}

const FAILURES = {
  limit: { text: 'Your Pelliwick account holds as many reply drafts as it can.', error: true },
  rate: { text: 'Pelliwick will sync your reply drafts again in a few minutes.', error: false },
  failed: { text: 'Pelliwick couldn’t sync your reply drafts. It will try again.', error: true }
} as const

export function replySyncLine(status: AccountSyncStatus, now: number): SyncLine | undefined {
  const calm = (text: string) => ({ text, error: false })
  switch (status.state) {
    case 'off':
      return undefined
    case 'signed-out':
      return calm('Sign in to your Pelliwick account to have your reply drafts on all your devices.')
    case 'unavailable':
      return calm('Your Pelliwick service doesn’t sync reply drafts. They stay on this device.')
    case 'syncing':
      return calm('Syncing reply drafts…')
    case 'synced':
      return calm(ago('Synced', status.syncedAt, now))
    case 'error':
      return FAILURES[status.error]
  }
}
