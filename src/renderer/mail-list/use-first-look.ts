import { type FolderReference, useFolders } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import type { View } from '../state/view.ts'
import { db } from '../store/database.ts'
import { folderKey } from '../store/mail-identity.ts'
import { useLiveQuery } from '../store/use-live-query.ts'

export type FirstLook = 'due' | 'failed' | 'done'

/** Whether the servers have ever said what these folders hold. Until then, an empty list means nothing. */
export function useFirstLook(view: View, folders: readonly FolderReference[]): FirstLook | undefined {
  const accounts = useApp(({ accounts }) => accounts)
  const keys = folders.map(({ accountId, folder }) => folderKey(accountId, folder))
  const unseen = useLiveQuery(`first look ${keys.join()}`, async () => {
    const states = await db.syncStates.bulkGet(folders.map(({ accountId, folder }) => [accountId, folder]))
    return keys.filter((_, index) => states[index] === undefined)
  })
  return useFolders(({ lists, failed }) => {
    // Without a list of folders there is none to ask about, and the view's title says so.
    if (view.kind === 'mailbox' && accounts.some(({ id }) => lists[id]?.status === 'error')) return undefined
    if (unseen === undefined) return undefined
    if (unseen.some((key) => failed[key])) return 'failed'
    return unseen.length > 0 ? 'due' : 'done'
  })
}
