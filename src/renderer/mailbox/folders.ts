import { create } from 'zustand'
import { archivePath } from '../../shared/archive-folder.ts'
import type { SpecialUse } from '../../shared/mail-message.ts'
import { singleFlightByKey } from '../../shared/single-flight.ts'
import { getBridge } from '../state/bridge.ts'
import type { View } from '../state/view.ts'
import { db } from '../store/database.ts'
import { savedFolderList, saveFolderList } from '../store/folder-list.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import { type OrderedFolder, orderFolders } from './folder-order.ts'
import { leaveGoneFolders } from './gone-folders.ts'

export type FolderList =
  | { readonly status: 'loading' | 'error' }
  | {
      readonly status: 'ready'
      readonly folders: readonly OrderedFolder[]
      /** As the server listed them before this start; it hasn't answered since. */
      readonly isOld?: true
    }

export type FolderLists = Readonly<Record<string, FolderList>>

/** Names one folder of one account. */
export interface FolderReference {
  readonly accountId: string
  readonly folder: string
}

interface FoldersState {
  /** By account; none while nobody has asked for its folders. */
  readonly lists: FolderLists
  /** The keys of the folders that are being synced. */
  readonly syncing: Readonly<Record<string, true>>
  /** The keys of the folders whose latest sync has failed. */
  readonly failed: Readonly<Record<string, true>>
}

interface FoldersActions {
  setList(accountId: string, list: FolderList): void
  setSyncing(key: string, on: boolean): void
  setFailed(key: string, on: boolean): void
  /** Forgets the lists of all other accounts. */
  keepAccounts(accountIds: readonly string[]): void
}

const NO_FOLDERS: readonly OrderedFolder[] = []

export const useFolders = create<FoldersState & FoldersActions>()((set) => ({
  lists: {},
  syncing: {},
  failed: {},

  setList: (accountId, list) => set(({ lists }) => ({ lists: { ...lists, [accountId]: list } })),
  setSyncing: (key, on) =>
    set(({ syncing: { [key]: _, ...others } }) => ({ syncing: on ? { ...others, [key]: true } : others })),
  setFailed: (key, on) =>
    set(({ failed: { [key]: _, ...others } }) => ({ failed: on ? { ...others, [key]: true } : others })),
  keepAccounts: (accountIds) =>
    set(({ lists }) => ({
      lists: Object.fromEntries(Object.entries(lists).filter(([accountId]) => accountIds.includes(accountId)))
    }))
}))

/** Resolves when the load has ended, well or not: the list then says how. */
export const loadFolders = singleFlightByKey(async (accountId: string): Promise<void> => {
  const { setList } = useFolders.getState()
  const isShown = () => useFolders.getState().lists[accountId]?.status === 'ready'
  // A list that is there stays in sight until the new one arrives.
  if (!isShown()) {
    setList(accountId, { status: 'loading' })
    void showSavedFolders(accountId)
  }
  try {
    const listed = await getBridge().mail.listFolders(accountId)
    await leaveGoneFolders(accountId, listed).catch((error: unknown) => console.error('[store]', error))
    setList(accountId, { status: 'ready', folders: orderFolders(listed) })
    await saveFolderList(db, accountId, listed).catch((error: unknown) => console.error('[store]', error))
  } catch (error) {
    console.error('[folders]', accountId, error)
    if (!isShown()) setList(accountId, { status: 'error' })
  }
})

/** Until the server answers, if it does at all: what was fetched of them can be read without it. */
async function showSavedFolders(accountId: string): Promise<void> {
  const folders = orderFolders(await savedFolderList(db, accountId).catch(() => []))
  const { lists, setList } = useFolders.getState()
  if (folders.length === 0 || !lists[accountId] || lists[accountId].status === 'ready') return
  setList(accountId, { status: 'ready', folders, isOld: true })
}

export function loadMissingFolderLists(accountIds: readonly string[]): void {
  for (const accountId of accountIds) if (!hasFolderList(accountId)) void loadFolders(accountId)
}

/** An account's folders, as far as they are known. */
export function readyFolders(lists: FolderLists, accountId: string): readonly OrderedFolder[] {
  const list = lists[accountId]
  return list?.status === 'ready' ? list.folders : NO_FOLDERS
}

export function findFolder(accountId: string, path: string): OrderedFolder | undefined {
  return readyFolders(useFolders.getState().lists, accountId).find((folder) => folder.path === path)
}

export function archiveFolder(accountId: string): string | undefined {
  return archivePath(readyFolders(useFolders.getState().lists, accountId))
}

/** Whether the account's list is there and has no folder that a move to this role could go to. */
export function lacksFolder(accountId: string, role: SpecialUse): boolean {
  if (!hasFolderList(accountId)) return false
  if (role === 'archive') return archiveFolder(accountId) === undefined
  return !readyFolders(useFolders.getState().lists, accountId).some(({ specialUse }) => specialUse === role)
}

export function folderRole(accountId: string, path: string): SpecialUse | undefined {
  return findFolder(accountId, path)?.specialUse
}

/** Outside Sent, anyone can pose as the user. */
export function isInSent({
  accountId,
  folder,
  gmailLabelIds
}: Pick<MessageRow, 'accountId' | 'folder' | 'gmailLabelIds'>): boolean {
  return folder !== INBOX && (gmailLabelIds?.includes('SENT') || folderRole(accountId, folder) === 'sent')
}

/** The folder with this role in each account that has one. */
export function mailboxFolders(role: SpecialUse, accountIds: readonly string[], lists: FolderLists): FolderReference[] {
  return accountIds.flatMap((accountId) => {
    const folders = readyFolders(lists, accountId)
    const folder =
      role === 'archive' ? archivePath(folders) : folders.find(({ specialUse }) => specialUse === role)?.path
    return folder === undefined ? [] : [{ accountId, folder }]
  })
}

/** The folders that a view lists besides the inboxes. */
export function listedFolders(view: View, accountIds: readonly string[], lists: FolderLists): FolderReference[] {
  switch (view.kind) {
    case 'folder':
      return [{ accountId: view.accountId, folder: view.folder }]
    case 'mailbox':
      return mailboxFolders(view.role, accountIds, lists)
    default:
      return []
  }
}

export function hasFolderList(accountId: string): boolean {
  const list = useFolders.getState().lists[accountId]
  return list?.status === 'ready' && !list.isOld
}
