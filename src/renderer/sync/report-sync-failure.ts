import { needsNewSignIn } from '../../shared/login-failures.ts'
import { type FolderReference, useFolders } from '../mailbox/folders.ts'
import { accountById, useApp } from '../state/app.ts'
import { explainError } from '../state/error-message.ts'
import { useUi } from '../state/ui.ts'
import { folderKey } from '../store/mail-identity.ts'
import { isAccountRemoved } from './configured-account.ts'
import { type AccountFailure, FailureMemory, failureNotice } from './sync-failures.ts'

export const syncFailures = new FailureMemory()

/** The notice on screen, which further failures join. */
let shown: { readonly toastId: string; readonly failures: readonly AccountFailure[] } | undefined

/** Runs a look at a folder and tells the user if it fails, unless that is no news. Never rejects. */
export async function reportingFailure(folder: FolderReference, look: () => Promise<unknown>): Promise<void> {
  const { setFailed } = useFolders.getState()
  const key = folderKey(folder.accountId, folder.folder)
  setFailed(key, false)
  try {
    await look()
    syncFailures.succeeded(folder)
    if (shown?.failures.some((failure) => failure.accountId === folder.accountId && needsUser(failure)))
      useUi.getState().dismissToast(shown.toastId)
  } catch (error) {
    if (isAccountRemoved(error)) return
    setFailed(key, true)
    const email = accountById(useApp.getState().accounts, folder.accountId)?.email ?? 'Account'
    console.error('[sync]', email, error)
    explainError(error, 'Sync failed.', (sentence) => {
      if (syncFailures.failed(folder, sentence, Date.now())) show({ accountId: folder.accountId, email, sentence })
    })
  }
}

function show(failure: AccountFailure): void {
  const { toasts, dismissToast, pushToast } = useUi.getState()
  const earlier = toasts.some(({ id }) => id === shown?.toastId) ? shown : undefined
  if (earlier) dismissToast(earlier.toastId)
  const failures = [...(earlier?.failures.filter(({ email }) => email !== failure.email) ?? []), failure]
  const locked = failures.find(needsUser)
  const run = () => useUi.getState().openSettings('accounts', locked?.accountId)
  const toast = { message: failureNotice(failures), tone: 'error' } as const
  // The mailbox would look as if no mail had come.
  const toastId = pushToast(locked ? { ...toast, stays: true, action: { label: 'Settings', run } } : toast)
  shown = { failures, toastId }
}

function needsUser({ sentence }: AccountFailure): boolean {
  return needsNewSignIn(sentence)
}
