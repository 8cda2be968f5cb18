import type { ComponentType } from 'react'
import { FolderIcon } from '../kit/icons.tsx'
import type { MenuItemProps } from '../kit/menu.tsx'
import type { ListRow } from '../mailbox/conversations.ts'
import { folderDisplayName } from '../mailbox/folder-names.ts'
import { loadFolders, useFolders } from '../mailbox/folders.ts'
import { moveDestinations, sharedAccount } from './move-destinations.ts'

interface MoveToItemsProps {
  readonly rows: readonly ListRow[]
  /** The kind of row that the menu around is made of. */
  readonly Item: ComponentType<MenuItemProps>
  /** What it says of rows from several accounts. */
  readonly mixedAccounts: string
  readonly onMove: (path: string) => void
}

/** The folders that rows can be moved to, or why there are none. */
export function MoveToItems({ rows, Item, mixedAccounts, onMove }: MoveToItemsProps) {
  const accountId = sharedAccount(rows)
  const list = useFolders(({ lists }) => (accountId === undefined ? undefined : lists[accountId]))
  if (accountId === undefined) return <Item disabled>{mixedAccounts}</Item>
  if (list?.status === 'error') {
    const retry = (event: Event) => {
      // The menu stays to show what comes of it.
      event.preventDefault()
      void loadFolders(accountId)
    }
    return <Item onSelect={retry}>Couldn’t load folders. Retry</Item>
  }
  if (list?.status !== 'ready') return <Item disabled>Loading folders…</Item>
  const folders = moveDestinations(list.folders, rows)
  if (folders.length === 0) return <Item disabled>No other folders</Item>
  return folders.map((folder) => (
    <Item
      key={folder.path}
      indent={folder.depth}
      icon={<FolderIcon specialUse={folder.specialUse} size={16} />}
      onSelect={() => onMove(folder.path)}
    >
      {folderDisplayName(folder)}
    </Item>
  ))
}
