import { Inbox } from 'lucide-react'
import { primaryButton, secondaryButton } from '../kit/styles.ts'
import type { FolderReference } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { useUi } from '../state/ui.ts'
import type { View } from '../state/view.ts'
import { refreshMail } from '../sync/sync-folders.ts'
import { type FirstLook, useFirstLook } from './use-first-look.ts'

interface EmptyListState {
  readonly view: View
  /** Those that the list would show mail of. */
  readonly folders: readonly FolderReference[]
  readonly search: string
  readonly filtered: boolean
  readonly loading: boolean
}

const LOADING = 'Loading mail…'
const NOT_LOADED = 'Couldn’t load your mail.'

/** Why the list is empty. */
function emptyMessage(
  { view, search, filtered, loading }: EmptyListState,
  noAccounts: boolean,
  look?: FirstLook
): string {
  if (loading) return LOADING
  if (search !== '') return 'No messages match your search.'
  if (noAccounts) return 'Add an account to get started.'
  if (filtered) return 'No messages match your filter.'
  if (look === undefined) return ''
  if (look !== 'done') return look === 'due' ? LOADING : NOT_LOADED
  return view.kind === 'folder' || view.kind === 'mailbox' ? 'This folder is empty.' : 'You’re all caught up.'
}

export function EmptyState(state: EmptyListState) {
  const noAccounts = useApp(({ ready, accounts }) => ready && accounts.length === 0)
  const message = emptyMessage(state, noAccounts, useFirstLook(state.view, state.folders))
  return (
    <div className="flex flex-col items-center gap-3 px-6 pt-24 pb-10 text-center text-muted">
      <Inbox aria-hidden size={34} strokeWidth={1.4} />
      <p>{message}</p>
      {message === NOT_LOADED && (
        <button type="button" className={`mt-2 ${secondaryButton}`} onClick={() => void refreshMail()}>
          Try again
        </button>
      )}
      {noAccounts && state.search === '' && (
        <button
          type="button"
          className={`mt-2 ${primaryButton}`}
          onClick={() => useUi.getState().setAddAccountOpen(true)}
        >
          Add account
        </button>
      )}
    </div>
  )
}
