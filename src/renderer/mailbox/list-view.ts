import { isArchivedInGmail } from '../../shared/gmail-labels.ts'
import {
  activeTab,
  DEFAULT_FILTER,
  filterTest,
  isFilterActive,
  type ListTab,
  type MailFilter
} from '../state/mail-filter.ts'
import type { View } from '../state/view.ts'
import type { RowSource } from '../store/live-rows.ts'
import { folderKey, INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import type { RowTest } from './conversations.ts'
import type { FolderReference } from './folders.ts'
import { searchTest } from './list-search.ts'
import { isInInboxNow } from './snoozed.ts'

export interface ListOptions {
  readonly filter?: MailFilter
  /** The user's addresses in lower case. */
  readonly selfEmails?: ReadonlySet<string>
  /** What a mailbox view lists. */
  readonly folders?: readonly FolderReference[]
  /** Its rows name recipients. */
  readonly outgoing?: boolean
}

const NOBODY: ReadonlySet<string> = new Set()

/** Only where mail of every category arrives. */
export function hasCategoryTabs(view: View): boolean {
  return view.kind === 'inbox' || view.kind === 'account'
}

/** The folders whose rows a view may list. */
export function rowSources(view: View, folders: readonly FolderReference[]): readonly RowSource[] {
  switch (view.kind) {
    case 'inbox':
    case 'account':
    case 'label':
      return [{ folder: INBOX }]
    case 'folder':
    case 'mailbox':
      return folders
    default:
      return []
  }
}

/** Tells which rows a view lists. */
export function listTest(
  view: View,
  tab: ListTab,
  search: string,
  now: number,
  { filter = DEFAULT_FILTER, selfEmails = NOBODY, folders = [], outgoing = false }: ListOptions = {}
): RowTest {
  const searching = search.trim() !== ''
  // A search looks past every snooze: no other place lists that mail.
  const belongs = viewTest(view, searching ? Number.POSITIVE_INFINITY : now, folders)
  const tabsHidden = searching || !hasCategoryTabs(view)
  const inTab = tabsHidden ? () => true : tabTest(activeTab(tab, filter))
  const anyAccount = view.kind === 'account' || view.kind === 'folder'
  const passes = isFilterActive(filter)
    ? filterTest(filter, selfEmails, now, { anyCategory: tabsHidden, anyAccount })
    : () => true
  const matches = searchTest(search, outgoing)
  return (row) => belongs(row) && inTab(row) && passes(row) && matches(row)
}

/** Gmail's archive is a part of All Mail: the view leaves out the other rows of that folder. */
export function isKeptFrom(view: View, { gmailLabelIds }: MessageRow): boolean {
  return (
    view.kind === 'mailbox' &&
    view.role === 'archive' &&
    gmailLabelIds !== undefined &&
    !isArchivedInGmail(gmailLabelIds)
  )
}

function viewTest(view: View, now: number, folders: readonly FolderReference[]): RowTest {
  const inInbox = (row: MessageRow) => isInInboxNow(row, now)
  switch (view.kind) {
    case 'inbox':
      return inInbox
    case 'account':
      return (row) => row.accountId === view.accountId && inInbox(row)
    case 'label':
      return (row) => row.labels.includes(view.labelId) && inInbox(row)
    case 'folder':
      return (row) => row.accountId === view.accountId && row.folder === view.folder
    case 'mailbox': {
      const keys = new Set(folders.map(({ accountId, folder }) => folderKey(accountId, folder)))
      return (row) => keys.has(folderKey(row.accountId, row.folder)) && !isKeptFrom(view, row)
    }
    default:
      return () => false
  }
}

function tabTest(tab: ListTab): RowTest {
  if (tab === 'all') return () => true
  if (tab === 'unread') return ({ flags }) => !flags.seen
  return ({ category }) => category === tab
}
