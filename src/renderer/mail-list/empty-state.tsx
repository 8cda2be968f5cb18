import { Inbox } from 'lucide-react'
import { EmptyNote } from '../kit/empty-note.tsx'
import { primaryButton } from '../kit/styles.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'

interface EmptyListState {
  readonly search: string
  readonly filtered: boolean
  readonly loading: boolean
  readonly inFolder: boolean
}

/** Why the list is empty. */
function emptyMessage({ search, filtered, loading, inFolder }: EmptyListState, noAccounts: boolean): string {
  if (loading) return 'Loading mail…'
  if (search !== '') return 'No messages match your search.'
  if (noAccounts) return 'Add an account to get started.'
  if (filtered) return 'No messages match your filter.'
  return inFolder ? 'This folder is empty.' : 'You’re all caught up.'
}

export function EmptyState(state: EmptyListState) {
  const noAccounts = useApp(({ ready, accounts }) => ready && accounts.length === 0)
  const add = noAccounts && state.search === '' && (
    <button type="button" className={primaryButton} onClick={() => useUi.getState().setAddAccountOpen(true)}>
      Add account
    </button>
  )
  return (
    <EmptyNote icon={Inbox} action={add} className="pt-24 pb-10">
      {emptyMessage(state, noAccounts)}
    </EmptyNote>
  )
}
