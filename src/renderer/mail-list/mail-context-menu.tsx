import { CheckSquare } from 'lucide-react'
import type { MouseEvent, ReactElement } from 'react'
import { archivePath } from '../../shared/archive-folder.ts'
import { useCanReplyAll } from '../composer/use-can-reply-all.ts'
import {
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuRoot,
  ContextMenuSeparator,
  ContextMenuSub,
  ContextMenuTrigger
} from '../kit/context-menu.tsx'
import { forward, reply, replyAll } from '../mail-actions/answer.ts'
import { type MailAction, menuLabelOf } from '../mail-actions/mail-action.ts'
import { archive, MOVE_TO, moveTo, trash } from '../mail-actions/move.ts'
import { pinActionFor } from '../mail-actions/pin.ts'
import { readActionFor } from '../mail-actions/read-mark.ts'
import type { ListRow } from '../mailbox/conversations.ts'
import { readyFolders, useFolders } from '../mailbox/folders.ts'
import { MAIL_ROW } from '../state/mail-row.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { MoveToItems } from './move-to-items.tsx'
import { useFolderList } from './use-folder-list.ts'

interface MailContextMenuProps {
  /** The row that the menu is open on. */
  readonly message: ListRow | undefined
  readonly targets: readonly ListRow[]
  readonly onTarget: (id: string | null) => void
  readonly children: ReactElement
}

/** The menu of whichever row is right-clicked. */
export function MailContextMenu({ message, targets, onTarget, children }: MailContextMenuProps) {
  const open = (event: MouseEvent) => {
    const row = event.target instanceof Element ? event.target.closest<HTMLElement>(MAIL_ROW) : null
    if (row?.dataset.mailId) onTarget(row.dataset.mailId)
    else event.preventDefault()
  }
  return (
    <ContextMenuRoot modal={false} onOpenChange={(opened) => opened || onTarget(null)}>
      <ContextMenuTrigger onContextMenu={open}>{children}</ContextMenuTrigger>
      {message && (
        <ContextMenuContent>
          <MailMenuItems message={message} targets={targets} />
        </ContextMenuContent>
      )}
    </ContextMenuRoot>
  )
}

interface MailMenuItemsProps {
  readonly message: ListRow
  readonly targets: readonly ListRow[]
}

function MailMenuItems({ message, targets }: MailMenuItemsProps) {
  const { accountId } = message
  const folders = useFolders(({ lists }) => readyFolders(lists, accountId))
  const isChecked = useUi(({ checked }) => checked.ids.has(message.id))
  const canReplyAll = useCanReplyAll(message)
  useFolderList(accountId)

  const single = targets.length === 1
  const isArchived = single && message.folder === archivePath(folders)
  const isTrashed = single && folders.some(({ path, specialUse }) => path === message.folder && specialUse === 'trash')

  const run = (action: MailAction) => {
    const done = single ? action.onMail(message) : action.onChecked?.(targets)
    done?.catch(toastError)
  }
  const item = (action: MailAction, disabled = false) => (
    <ContextMenuItem icon={<action.icon size={16} />} disabled={disabled} onSelect={() => run(action)}>
      {single ? menuLabelOf(action) : `${menuLabelOf(action)} (${targets.length})`}
    </ContextMenuItem>
  )

  return (
    <>
      <ContextMenuItem icon={<CheckSquare size={16} />} onSelect={() => useUi.getState().toggleChecked(message.id)}>
        {isChecked ? 'Deselect' : 'Select'}
      </ContextMenuItem>
      {item(pinActionFor(targets))}
      <ContextMenuSeparator />
      {single && (
        <>
          {item(reply)}
          {canReplyAll && item(replyAll)}
          {item(forward)}
          <ContextMenuSeparator />
        </>
      )}
      {item(readActionFor(targets))}
      <ContextMenuSub label={MOVE_TO.label} icon={<MOVE_TO.icon size={16} />}>
        <MoveToItems
          rows={targets}
          Item={ContextMenuItem}
          mixedAccounts="Folders differ by account"
          onMove={(path) => run(moveTo(path))}
        />
      </ContextMenuSub>
      {item(archive, isArchived)}
      {item(trash, isTrashed)}
    </>
  )
}
