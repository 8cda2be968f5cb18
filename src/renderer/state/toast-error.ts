import { accountById, useApp } from './app.ts'
import { errorMessage } from './error-message.ts'
import { useUi } from './ui.ts'

/** Where every action that fails for the user ends: the error's own words, or the action's. */
export function toastError(error: unknown, fallback = 'Something went wrong.'): void {
  console.error('[pelliwick]', error)
  useUi.getState().pushToast({ message: errorMessage(error, fallback), tone: 'error' })
}

/** For a failure of one account, which is named where there are several. */
export function toastAccountError(accountId: string, error: unknown, fallback: string): void {
  console.error('[pelliwick]', error)
  const { accounts } = useApp.getState()
  const account = accounts.length > 1 ? accountById(accounts, accountId) : undefined
  const sentence = errorMessage(error, fallback)
  useUi.getState().pushToast({ message: account ? `${account.email}: ${sentence}` : sentence, tone: 'error' })
}
