import { accountById, useApp } from './app.ts'
import { explainError } from './error-message.ts'
import { useUi } from './ui.ts'

/** Where every action that fails for the user ends: the error's own words, or the action's. */
export function toastError(error: unknown, fallback = 'Something went wrong.'): void {
  console.error('[pelliwick]', error)
  explainError(error, fallback, (message) => useUi.getState().pushToast({ message, tone: 'error' }))
}

/** For a failure of one account, which is named where there are several. */
export function toastAccountError(accountId: string, error: unknown, fallback: string): void {
  console.error('[pelliwick]', error)
  const { accounts } = useApp.getState()
  const account = accounts.length > 1 ? accountById(accounts, accountId) : undefined
  explainError(error, fallback, (sentence) => {
    const message = account ? `${account.email}: ${sentence}` : sentence
    useUi.getState().pushToast({ message, tone: 'error' })
  })
}
