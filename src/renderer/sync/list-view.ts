import { activeTab, DEFAULT_FILTER, filterTest, type ListTab, type MailFilter } from '../state/mail-filter.ts'
import type { View } from '../state/view.ts'
import type { RowSource } from '../store/live-rows.ts'
import { folderKey, INBOX } from '../store/mail-keys.ts'
import type { MessageRow } from '../store/message-row.ts'
import type { FolderReference } from './folders.ts'

export interface ListOptions {
  readonly filter?: MailFilter
  /** The user's addresses in lower case. */
  readonly selfEmails?: ReadonlySet<string>
  /** What a mailbox view lists. */
  readonly folders?: readonly FolderReference[]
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

/** The rows that a view lists. They keep their order, which is that of lists. */
export function filterMessages(
  rows: readonly MessageRow[],
  view: View,
  tab: ListTab,
  search: string,
  now: number,
  { filter = DEFAULT_FILTER, selfEmails = NOBODY, folders = [] }: ListOptions = {}
): readonly MessageRow[] {
  const belongs = viewTest(view, now, folders)
  const needle = search.trim().toLowerCase()
  const tabsHidden = needle !== '' || !hasCategoryTabs(view)
  const inTab = tabsHidden ? () => true : tabTest(activeTab(tab, filter))
  const anyAccount = view.kind === 'account' || view.kind === 'folder'
  const passes = filterTest(filter, selfEmails, now, { anyCategory: tabsHidden, anyAccount })
  return rows.filter((row) => belongs(row) && inTab(row) && passes(row) && matchesSearch(row, needle))
}

function viewTest(view: View, now: number, folders: readonly FolderReference[]): (row: MessageRow) => boolean {
  const inInbox = ({ folder, snoozeUntil }: MessageRow) =>
    folder === INBOX && (snoozeUntil === undefined || snoozeUntil <= now)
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
      return (row) => keys.has(folderKey(row.accountId, row.folder))
    }
    default:
      return () => false
  }
}

function tabTest(tab: ListTab): (row: MessageRow) => boolean {
  if (tab === 'all') return () => true
  if (tab === 'unread') return ({ flags }) => !flags.seen
  return ({ category }) => category === tab
}

/** What the search looks at, in lower case; made once for each row, not with every key. */
const searchTexts = new WeakMap<MessageRow, string>()

/** The list's own search: the text as it stands, in lower case, in subject, sender or preview. */
function matchesSearch(row: MessageRow, needle: string): boolean {
  if (needle === '') return true
  let text = searchTexts.get(row)
  if (text === undefined) {
    text = [row.subject, row.from.name ?? '', row.from.email, row.snippet].join('\n').toLowerCase()
    searchTexts.set(row, text)
  }
  return text.includes(needle)
}
