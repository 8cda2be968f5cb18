import { needsNewSignIn } from '../../shared/login-failures.ts'
import { type FolderReference, useFolders } from '../mailbox/folders.ts'
import { accountById, useApp } from '../state/app.ts'
import { explainError } from '../state/error-message.ts'
import { useUi } from '../state/ui.ts'
import { folderKey } from '../store/mail-identity.ts'
import { isAccountRemoved } from './configured-account.ts'
import { type AccountFailure, FailureMemory, failureNotice } from './sync-failures.ts'

export const syncFailures = new FailureMemory()

/** The last notice. While it is on screen, further failures join it. */
let shown: { readonly toastId: string; readonly failures: readonly AccountFailure[] } | undefined

/** Runs a look at a folder and tells the user if it fails, unless that is no news. Never rejects. */
export async function reportingFailure(folder: FolderReference, look: () => Promise<unknown>): Promise<void> {
  const { setFailed } = useFolders.getState()
  const key = folderKey(folder.accountId, folder.folder)
  setFailed(key, false)
  try {
    await look()
    syncFailures.succeeded(folder)
    const told = onScreen()
    const others = told.filter(({ accountId }) => accountId !== folder.accountId)
    // A notice in which nobody has to sign in goes by itself.
    if (others.length < told.length && told.some(needsUser)) show(others)
  } catch (error) {
    if (isAccountRemoved(error)) return
    setFailed(key, true)
    const email = accountById(useApp.getState().accounts, folder.accountId)?.email ?? 'Account'
    console.error('[sync]', email, error)
    explainError(error, 'Sync failed.', (sentence) => {
      if (!syncFailures.failed(folder, sentence, Date.now())) return
      const { accountId } = folder
      show([...onScreen().filter((failure) => failure.accountId !== accountId), { accountId, email, sentence }])
    })
  }
}

function onScreen(): readonly AccountFailure[] {
  const { toasts } = useUi.getState()
  return shown && toasts.some(({ id }) => id === shown?.toastId) ? shown.failures : []
}

/** In place of the notice before. */
function show(failures: readonly AccountFailure[]): void {
  const { dismissToast, pushToast } = useUi.getState()
  if (shown) dismissToast(shown.toastId)
  shown = undefined
  if (failures.length === 0) return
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
