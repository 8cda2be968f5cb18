import { errorMessage } from '../state/error-message.ts'
import { useUi } from '../state/ui.ts'
import { isAccountRemoved } from './configured-account.ts'

/** Tells the user which account couldn't be synced and why. */
export function reportSyncFailure(email: string | undefined, failure: unknown): void {
  if (isAccountRemoved(failure)) return
  console.error('[sync]', email, failure)
  const message = `${email ?? 'Account'}: ${errorMessage(failure, 'Sync failed.')}`
  useUi.getState().pushToast({ message, tone: 'error' })
}
