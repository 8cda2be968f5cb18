/*
 * Writes text to the clipboard and reports either outcome as a toast, so callers have nothing to
 * catch.
 */
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'

export async function copyText(text: string, failure = 'Could not copy the text.'): Promise<void> {
  try {
    await navigator.clipboard.writeText(text)
    useUi.getState().pushToast({ message: 'Copied' })
  } catch (error) {
    toastError(error, failure)
  }
}
