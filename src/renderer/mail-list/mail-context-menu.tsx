import {
  Archive,
  CheckSquare,
  FolderInput,
  Forward,
  MailOpen,
  Pin,
  PinOff,
  Reply,
  ReplyAll,
  Trash2
} from 'lucide-react'
import type { MouseEvent, ReactElement } from 'react'
import type { MoveTarget } from '../../bridge/mail.ts'
import { respondTo } from '../composer/respond-to.ts'
import { useCanReplyAll } from '../composer/use-can-reply-all.ts'
import {
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuRoot,
  ContextMenuSeparator,
  ContextMenuSub,
  ContextMenuTrigger
} from '../kit/context-menu.tsx'
import { UnreadIcon } from '../kit/marks.tsx'
import type { ListRow } from '../mailbox/conversations.ts'
import { archivePath } from '../mailbox/folder-order.ts'
import { readyFolders, useFolders } from '../mailbox/folders.ts'
import { MAIL_ROW } from '../state/mail-row.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import {
  moveManyOutOfList,
  moveOutOfList,
  setConversationsPinned,
  setConversationsSeen
} from '../sync/conversation-actions.ts'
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
  const anyUnread = targets.some(({ flags }) => !flags.seen)
  const allPinned = targets.every(({ pinnedAt }) => pinnedAt !== undefined)
  const isArchived = single && message.folder === archivePath(folders)
  const isTrashed = single && folders.some(({ path, specialUse }) => path === message.folder && specialUse === 'trash')

  const count = single ? '' : ` (${targets.length})`
  const run = (action: () => Promise<unknown>) => () => void action().catch(toastError)
  const move = (target: MoveTarget) =>
    run(() => (single ? moveOutOfList(message, target) : moveManyOutOfList(targets, target)))

  return (
    <>
      <ContextMenuItem icon={<CheckSquare size={16} />} onSelect={() => useUi.getState().toggleChecked(message.id)}>
        {isChecked ? 'Deselect' : 'Select'}
      </ContextMenuItem>
      <ContextMenuItem
        icon={allPinned ? <PinOff size={16} /> : <Pin size={16} />}
        onSelect={run(() => setConversationsPinned(targets, !allPinned))}
      >
        {(allPinned ? 'Unpin' : 'Pin') + count}
      </ContextMenuItem>
      <ContextMenuSeparator />
      {single && (
        <>
          <ContextMenuItem icon={<Reply size={16} />} onSelect={run(() => respondTo(message, 'reply'))}>
            Reply
          </ContextMenuItem>
          {canReplyAll && (
            <ContextMenuItem
              icon={<ReplyAll size={16} />}
              onSelect={run(() => respondTo(message, 'reply', { all: true }))}
            >
              Reply all
            </ContextMenuItem>
          )}
          <ContextMenuItem icon={<Forward size={16} />} onSelect={run(() => respondTo(message, 'forward'))}>
            Forward
          </ContextMenuItem>
          <ContextMenuSeparator />
        </>
      )}
      <ContextMenuItem
        icon={anyUnread ? <MailOpen size={16} /> : <UnreadIcon size={16} />}
        onSelect={run(() => setConversationsSeen(targets, anyUnread))}
      >
        {(anyUnread ? 'Mark as Read' : 'Mark as Unread') + count}
      </ContextMenuItem>
      <ContextMenuSub label="Move to…" icon={<FolderInput size={16} />}>
        <MoveToItems
          rows={targets}
          Item={ContextMenuItem}
          mixedAccounts="Folders differ by account"
          onMove={(path) => move({ path })()}
        />
      </ContextMenuSub>
      <ContextMenuItem icon={<Archive size={16} />} disabled={isArchived} onSelect={move('archive')}>
        {`Archive${count}`}
      </ContextMenuItem>
      <ContextMenuItem icon={<Trash2 size={16} />} disabled={isTrashed} onSelect={move('trash')}>
        {`Trash${count}`}
      </ContextMenuItem>
    </>
  )
}
