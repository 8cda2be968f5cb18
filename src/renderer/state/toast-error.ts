import { errorMessage } from './error-message.ts'
import { useUi } from './ui.ts'

/** Where every action that fails for the user ends: the error's own words, or the action's. */
export function toastError(error: unknown, fallback = 'Something went wrong.'): void {
  console.error('[pelliwick]', error)
  useUi.getState().pushToast({ message: errorMessage(error, fallback), tone: 'error' })
}
