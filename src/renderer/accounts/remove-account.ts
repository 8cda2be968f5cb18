import type { MailAccount } from '../../shared/mail-account.ts'
import { confirmAction } from '../kit/confirm.tsx'
import { accountById, useApp } from '../state/app.ts'
import { getBridge } from '../state/bridge.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { forgetAccount } from './forget-removed-accounts.ts'
import { refreshAccounts } from './refresh-accounts.ts'

/** Removes an account and all that is kept of it, once the user agrees. Answers whether it is gone. */
export async function removeAccount({ id, email }: MailAccount): Promise<boolean> {
  const effect = 'Cached mail and drafts for this account will be deleted from this device.'
  if (!(await confirmAction(`Remove ${email}?`, 'Remove', effect))) return false
  // Removed elsewhere while the question stood.
  if (!accountById(useApp.getState().accounts, id)) return false
  try {
    await getBridge().accounts.remove(id)
    await refreshAccounts()
    await forgetAccount(id)
    useUi.getState().pushToast({ message: `Removed ${email}` })
    return true
  } catch (error) {
    toastError(error)
    return false
  }
}
