import { useEffect, useMemo, useRef } from 'react'
import { type FolderReference, listedFolders, loadMissingFolderLists, useFolders } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import type { View } from '../state/view.ts'
import { folderKey } from '../store/mail-identity.ts'
import { syncFolder } from './sync-folders.ts'

/** The folders that a view lists; the same value while they are the same folders. */
export function useListedFolders(view: View): readonly FolderReference[] {
  const accounts = useApp(({ accounts }) => accounts)
  const accountIds = useMemo(() => accounts.map(({ id }) => id), [accounts])
  // Compared by its text, or every change of any folder list would run the list's queries again.
  const text = useFolders(({ lists }) => JSON.stringify(listedFolders(view, accountIds, lists)))
  return useMemo(() => JSON.parse(text) as readonly FolderReference[], [text])
}

/** A mailbox view waits for the folder lists of all accounts. */
export function useMailboxFoldersLoading(view: View): boolean {
  const accounts = useApp(({ accounts }) => accounts)
  return useFolders(
    ({ lists }) =>
      view.kind === 'mailbox' && accounts.some(({ id }) => lists[id] === undefined || lists[id].status === 'loading')
  )
}

export function useFolderSyncing(view: View): boolean {
  const folders = useListedFolders(view)
  const loading = useMailboxFoldersLoading(view)
  const syncing = useFolders(({ syncing }) =>
    folders.some(({ accountId, folder }) => syncing[folderKey(accountId, folder)])
  )
  return loading || syncing
}

/** Syncs each folder of the view once, every time that the view is entered. */
export function useFolderSync(view: View): boolean {
  const accounts = useApp(({ accounts }) => accounts)
  const folders = useListedFolders(view)
  const viewText = JSON.stringify(view)
  const synced = useRef({ viewText: '', keys: new Set<string>() })

  // biome-ignore lint/correctness/useExhaustiveDependencies: each mailbox that is entered tries failed lists again.
  useEffect(() => {
    if (view.kind === 'mailbox') loadMissingFolderLists(accounts.map(({ id }) => id))
  }, [viewText, accounts])

  useEffect(() => {
    if (synced.current.viewText !== viewText) synced.current = { viewText, keys: new Set() }
    const { keys } = synced.current
    for (const { accountId, folder } of folders) {
      const key = folderKey(accountId, folder)
      if (keys.has(key)) continue
      keys.add(key)
      void syncFolder({ accountId, folder })
    }
  }, [viewText, folders])

  return useFolderSyncing(view)
}
