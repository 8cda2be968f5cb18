import type { UpdateAccountInput } from '../../bridge/accounts.ts'
import type { MailAccount } from '../../shared/mail-account.ts'
import { loadFolders } from '../mailbox/folders.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { syncAll } from '../sync/sync-all.ts'
import { refreshAccounts } from './refresh-accounts.ts'

/** Saves the changes; the account stands as saved even where the page fails to take it in. */
export async function saveAccountSettings(input: UpdateAccountInput, signInChanged: boolean): Promise<MailAccount> {
  const account = await getBridge().accounts.update(input)
  useUi.getState().pushToast({ message: `Saved ${account.email}` })
  try {
    await refreshAccounts()
  } catch (error) {
    toastError(error, 'Could not reload your accounts.')
  }
  if (signInChanged) readAgain(account.id)
  return account
}

/** A new sign-in may show other folders and other mail. */
export function readAgain(accountId: string): void {
  void loadFolders(accountId)
  void syncAll({ rerunIfBusy: true })
}
