import { accountById, useApp } from '../state/app.ts'
import type { ComposeDraft } from './compose-draft.ts'
import { useCompose } from './compose-store.ts'

interface WaitingDraft {
  /** With its picked files, which its stored record lacks. */
  readonly draft: ComposeDraft
  readonly onOpened?: ((draft: ComposeDraft) => void) | undefined
}

let waiting: readonly WaitingDraft[] = []

/** Opens a stored draft that the user has to see: at once, or when the composer is free. */
export function openWhenFree(draft: ComposeDraft, onOpened?: WaitingDraft['onOpened']): void {
  waiting = [...waiting, { draft, onOpened }]
  openNext()
}

/** Opens the next whenever a draft is closed, until the answer is called. */
export function openWaitingDrafts(): () => void {
  // Not at once: the store's other listeners have to hear of the closing first.
  const stop = useCompose.subscribe(({ draft }) => draft || queueMicrotask(openNext))
  return () => {
    stop()
    waiting = []
  }
}

function openNext(): void {
  if (useCompose.getState().draft) return
  const { accounts } = useApp.getState()
  const [next, ...others] = waiting.filter(({ draft }) => accountById(accounts, draft.accountId))
  waiting = others
  if (!next) return
  useCompose.getState().open(next.draft)
  next.onOpened?.(next.draft)
}
