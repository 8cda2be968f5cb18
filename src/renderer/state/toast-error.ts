import { useUi } from './ui.ts'

/** Where every action that fails for the user ends: the error's own words, or the action's. */
export function toastError(error: unknown, fallback = 'Something went wrong.'): void {
  console.error('[pelliwick]', error)
  const message = (error instanceof Error && error.message) || fallback
  useUi.getState().pushToast({ message, tone: 'error' })
}
