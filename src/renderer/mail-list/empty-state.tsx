/*
 * Tells the user why the list shows nothing and offers a button where one helps. `emptyMessage`
 * picks the text from the list's state, the accounts and how the first look at the folders went.
 * `EmptyState` then derives the retry button from that text and the add button from the accounts.
 */
import { Inbox } from 'lucide-react'
import { EmptyNote } from '../kit/empty-note.tsx'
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
  /**
   * An empty string means that no search is on.
   */
  readonly search: string
  readonly filtered: boolean
  readonly loading: boolean
}

const LOADING = 'Loading mail…'
/**
 * Also serves as a mark: `EmptyState` compares its message with this constant to decide on the
 * retry button.
 */
const NOT_LOADED = 'Couldn’t load your mail.'

/** Why the list is empty. */
function emptyMessage(
  { view, search, filtered, loading }: EmptyListState,
  noAccounts: boolean,
  look?: FirstLook
): string {
  // The order decides when several reasons hold: loading hides all others, and a search comes
  // before the lack of accounts. The first look is asked last, so a search or filter without
  // matches never reads as a failure to load.
  if (loading) return LOADING
  if (search !== '') return 'No messages match your search.'
  if (noAccounts) return 'Add an account to get started.'
  if (filtered) return 'No messages match your filter.'
  // Nothing is known of the folders yet, so the note stays without words rather than claim that
  // they are empty.
  if (look === undefined) return ''
  if (look !== 'done') return look === 'due' ? LOADING : NOT_LOADED
  return view.kind === 'folder' || view.kind === 'mailbox' ? 'This folder is empty.' : 'You’re all caught up.'
}

export function EmptyState(state: EmptyListState) {
  // Until `ready`, an empty account list doesn't count as having none, or the invitation to add
  // one could flash up at the start.
  const noAccounts = useApp(({ ready, accounts }) => ready && accounts.length === 0)
  const message = emptyMessage(state, noAccounts, useFirstLook(state.view, state.folders))
  const retry = message === NOT_LOADED && (
    <button type="button" className={secondaryButton} onClick={() => void refreshMail()}>
      Try again
    </button>
  )
  // During a search the message speaks of the search, so the button for adding an account would
  // not fit it.
  const add = noAccounts && state.search === '' && (
    <button type="button" className={primaryButton} onClick={() => useUi.getState().setAddAccountOpen(true)}>
      Add account
    </button>
  )
  return (
    <EmptyNote icon={Inbox} action={retry || add} className="pt-24 pb-10">
      {message}
    </EmptyNote>
  )
}
