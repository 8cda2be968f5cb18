import type { MailAccount } from '../../shared/mail-account.ts'
import { accountGroupKey } from '../state/account-group-key.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { syncAll } from '../sync/sync-all.ts'
import { syncSentFolder } from '../sync/sync-folders.ts'
import { refreshAccounts } from './refresh-accounts.ts'

/** Shows a new account and starts to fetch its mail. */
export async function finishAdding({ id, email, provider }: MailAccount, verb: 'Added' | 'Connected'): Promise<void> {
  const { setAddAccountOpen, expandNav, pushToast, offerMailboxSignIn } = useUi.getState()
  setAddAccountOpen(false)
  expandNav(accountGroupKey(provider))
  pushToast({ message: `${verb} ${email}` })
  if (provider !== 'demo') offerMailboxSignIn({ accountId: id, email })
  try {
    await refreshAccounts()
    await syncAll({ rerunIfBusy: true })
    // Or the user's own answers would be missing from the conversations until the next sync.
    await syncSentFolder(id)
  } catch (error) {
    toastError(error, 'Could not load the new account.')
  }
}
