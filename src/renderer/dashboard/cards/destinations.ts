import type { ListTab } from '../../state/mail-filter.ts'
import { useUi } from '../../state/ui.ts'

// Where more than one card leads.

/** Without a tab, the inbox shows the one it had. */
export function showInbox(tab?: ListTab): void {
  const { setView, setTab } = useUi.getState()
  setView({ kind: 'inbox' })
  if (tab) setTab(tab)
}

export const showReplyDrafts = (): void => useUi.getState().setView({ kind: 'replies' })
export const showCalendar = (): void => useUi.getState().setView({ kind: 'todo' })
export const manageLabels = (): void => useUi.getState().openSettings('labels')
export const addMailbox = (): void => useUi.getState().setAddAccountOpen(true)
