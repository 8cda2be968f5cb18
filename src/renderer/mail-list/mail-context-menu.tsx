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
import { type MouseEvent, type ReactElement, useEffect } from 'react'
import type { MoveTarget } from '../../bridge/mail.ts'
import { archivePath } from '../../shared/archive-folder.ts'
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
import { FolderIcon } from '../kit/icons.tsx'
import { UnreadIcon } from '../kit/marks.tsx'
import type { ListRow } from '../mailbox/conversations.ts'
import { folderDisplayName } from '../mailbox/folder-names.ts'
import { type FolderList, loadFolders, useFolders } from '../mailbox/folders.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import {
  moveManyOutOfList,
  moveOutOfList,
  setConversationsPinned,
  setConversationsSeen
} from '../sync/conversation-actions.ts'
import { moveDestinations, sharedAccount } from './move-destinations.ts'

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
    const row = event.target instanceof Element ? event.target.closest<HTMLElement>('[data-mail-id]') : null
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
  const list = useFolders(({ lists }) => lists[accountId])
  const isChecked = useUi(({ checked }) => checked.ids.has(message.id))
  const canReplyAll = useCanReplyAll(message)
  const isKnown = list !== undefined
  useEffect(() => {
    if (!isKnown) void loadFolders(accountId)
  }, [isKnown, accountId])

  const single = targets.length === 1
  const anyUnread = targets.some(({ flags }) => !flags.seen)
  const allPinned = targets.every(({ pinnedAt }) => pinnedAt !== undefined)
  const folders = list?.status === 'ready' ? list.folders : []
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
        <MoveToMenu message={message} targets={targets} list={list} onMove={(path) => move({ path })()} />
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

interface MoveToMenuProps extends MailMenuItemsProps {
  readonly list: FolderList | undefined
  readonly onMove: (path: string) => void
}

function MoveToMenu({ message, targets, list, onMove }: MoveToMenuProps) {
  if (sharedAccount(targets) === undefined) return <ContextMenuItem disabled>Folders differ by account</ContextMenuItem>
  if (list?.status === 'error') {
    const retry = (event: Event) => {
      // The menu stays to show what comes of it.
      event.preventDefault()
      void loadFolders(message.accountId)
    }
    return <ContextMenuItem onSelect={retry}>Couldn’t load folders. Retry</ContextMenuItem>
  }
  if (list?.status !== 'ready') return <ContextMenuItem disabled>Loading folders…</ContextMenuItem>
  const folders = moveDestinations(list.folders, targets)
  if (folders.length === 0) return <ContextMenuItem disabled>No other folders</ContextMenuItem>
  return folders.map((folder) => (
    <ContextMenuItem
      key={folder.path}
      indent={folder.depth}
      icon={<FolderIcon specialUse={folder.specialUse} size={16} />}
      onSelect={() => onMove(folder.path)}
    >
      {folderDisplayName(folder)}
    </ContextMenuItem>
  ))
}
