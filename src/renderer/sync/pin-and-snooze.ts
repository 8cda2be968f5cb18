/*
 * Sets and clears the snooze and pin times of stored messages through patchMessages, where
 * undefined means not snoozed or not pinned.
 */
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import type { MessageRow } from '../store/message-row.ts'
import { patchMessages } from '../store/patch-messages.ts'

/** Hides messages from the inbox until then. Only this computer knows of it. */
export async function snooze(rows: readonly MessageRow[], until: number): Promise<void> {
  const setSnooze = (snoozeUntil: number | undefined) =>
    patchMessages(
      db,
      rows.map(({ id }) => ({ id, patch: { snoozeUntil } }))
    )
  await setSnooze(until)
  const when = new Intl.DateTimeFormat(undefined, { weekday: 'short', hour: 'numeric', minute: '2-digit' })
  useUi.getState().pushToast({
    message: `Snoozed until ${when.format(until)}`,
    action: {
      label: 'Undo',
      // Nobody awaits the undo, so its failure has to be caught here.
      run: () => void setSnooze(undefined).catch((error: unknown) => toastError(error, 'Could not undo.'))
    }
  })
}

export async function setPinned(rows: readonly MessageRow[], pinned: boolean): Promise<void> {
  const pinnedAt = pinned ? Date.now() : undefined
  // Rows already in the wanted state are left out: pinning one pinned at 5 together with an
  // unpinned one changes only the second, and the first keeps its 5.
  await patchMessages(
    db,
    rows.filter((row) => (row.pinnedAt !== undefined) !== pinned).map(({ id }) => ({ id, patch: { pinnedAt } }))
  )
}
