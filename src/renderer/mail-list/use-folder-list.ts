import { useEffect } from 'react'
import { loadFolders, useFolders } from '../mailbox/folders.ts'

/** Asks for an account's folders unless somebody has already. */
export function useFolderList(accountId: string | undefined): void {
  const isKnown = useFolders(({ lists }) => accountId === undefined || lists[accountId] !== undefined)
  useEffect(() => {
    if (accountId !== undefined && !isKnown) void loadFolders(accountId)
  }, [accountId, isKnown])
}
