import { FolderInput } from 'lucide-react'
import { useEffect } from 'react'
import { IconButton } from '../kit/icon-button.tsx'
import { FolderIcon } from '../kit/icons.tsx'
import { MenuContent, MenuItem, MenuLabel, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import type { ListRow } from '../mailbox/conversations.ts'
import { folderDisplayName } from '../mailbox/folder-names.ts'
import { loadFolders, useFolders } from '../mailbox/folders.ts'
import { moveDestinations, sharedAccount } from './move-destinations.ts'

interface MoveMenuProps {
  readonly rows: readonly ListRow[]
  readonly onMove: (path: string) => void
}

/** Moves the checked rows to a folder of their account. */
export function MoveMenu({ rows, onMove }: MoveMenuProps) {
  const accountId = sharedAccount(rows)
  const isKnown = useFolders(({ lists }) => accountId === undefined || lists[accountId] !== undefined)
  useEffect(() => {
    if (accountId !== undefined && !isKnown) void loadFolders(accountId)
  }, [accountId, isKnown])
  return (
    <MenuRoot>
      <MenuTrigger>
        <IconButton label="Move to…">
          <FolderInput size={18} strokeWidth={1.8} />
        </IconButton>
      </MenuTrigger>
      <MenuContent
        align="start"
        style={{ maxHeight: 'min(420px, var(--radix-dropdown-menu-content-available-height))' }}
      >
        <MenuLabel>Move to…</MenuLabel>
        <Destinations accountId={accountId} rows={rows} onMove={onMove} />
      </MenuContent>
    </MenuRoot>
  )
}

function Destinations({ accountId, rows, onMove }: MoveMenuProps & { readonly accountId: string | undefined }) {
  const list = useFolders(({ lists }) => (accountId === undefined ? undefined : lists[accountId]))
  if (accountId === undefined) {
    return <MenuItem disabled>Folders differ by account: check mail from one account</MenuItem>
  }
  if (list?.status === 'error') {
    return <MenuItem onSelect={() => void loadFolders(accountId)}>Couldn’t load folders. Retry</MenuItem>
  }
  if (list?.status !== 'ready') return <MenuItem disabled>Loading folders…</MenuItem>
  const folders = moveDestinations(list.folders, rows)
  if (folders.length === 0) return <MenuItem disabled>No other folders</MenuItem>
  return folders.map((folder) => (
    <MenuItem
      key={folder.path}
      indent={folder.depth}
      icon={<FolderIcon specialUse={folder.specialUse} size={16} />}
      onSelect={() => onMove(folder.path)}
    >
      {folderDisplayName(folder)}
    </MenuItem>
  ))
}
