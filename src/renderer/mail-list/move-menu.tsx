import { IconButton } from '../kit/icon-button.tsx'
import { MenuContent, MenuItem, MenuLabel, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { MOVE_TO } from '../mail-actions/move.ts'
import type { ListRow } from '../mailbox/conversations.ts'
import { sharedAccount } from './move-destinations.ts'
import { MoveToItems } from './move-to-items.tsx'
import { useFolderList } from './use-folder-list.ts'

interface MoveMenuProps {
  readonly rows: readonly ListRow[]
  readonly onMove: (path: string) => void
}

/** Moves the checked rows to a folder of their account. */
export function MoveMenu({ rows, onMove }: MoveMenuProps) {
  useFolderList(sharedAccount(rows))
  return (
    <MenuRoot>
      <MenuTrigger>
        <IconButton label={MOVE_TO.label}>
          <MOVE_TO.icon size={18} strokeWidth={1.8} />
        </IconButton>
      </MenuTrigger>
      <MenuContent
        align="start"
        style={{ maxHeight: 'min(420px, var(--radix-dropdown-menu-content-available-height))' }}
      >
        <MenuLabel>{MOVE_TO.label}</MenuLabel>
        <MoveToItems
          rows={rows}
          Item={MenuItem}
          mixedAccounts="Folders differ by account: check mail from one account"
          onMove={onMove}
        />
      </MenuContent>
    </MenuRoot>
  )
}
