import { confirmDiscardCurrent } from '../composer/open-composer.ts'
import { PaneError } from '../kit/error-boundary.tsx'
import { toastError } from '../state/toast-error.ts'

/** Stands in place of a list that would look as if all accounts and mail were gone. */
export function StartFailure({ message }: { readonly message: string }) {
  return <PaneError message={message} onRetry={() => void startAgain().catch(toastError)} />
}

/** A database that failed to open answers nothing until the page is loaded anew. */
async function startAgain(): Promise<void> {
  if (await confirmDiscardCurrent()) window.location.reload()
}
