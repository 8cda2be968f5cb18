import { Copy, Ellipsis, Forward, MailOpen, ReplyAll } from 'lucide-react'
import type { MailMessage } from '../../shared/mail-message.ts'
import { useCanReplyAll } from '../composer/use-can-reply-all.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { UnreadIcon } from '../kit/marks.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { toastError } from '../state/toast-error.ts'
import { markRead } from '../sync/set-flags.ts'
import { respond } from './respond.ts'

/** What can be done with one message of a conversation, apart from the others. */
export function MessageMenu({ message }: { readonly message: MailMessage }) {
  const canReplyAll = useCanReplyAll(message)
  const { seen } = message.flags
  const run = (action: () => Promise<unknown>) => () => void action().catch(toastError)
  return (
    <MenuRoot>
      <MenuTrigger>
        <IconButton label="Message options" size="sm">
          <Ellipsis size={17} />
        </IconButton>
      </MenuTrigger>
      <MenuContent>
        {canReplyAll && (
          <MenuItem icon={<ReplyAll size={16} />} onSelect={run(() => respond(message, 'reply', { all: true }))}>
            Reply all
          </MenuItem>
        )}
        <MenuItem icon={<Forward size={16} />} onSelect={run(() => respond(message, 'forward'))}>
          Forward
        </MenuItem>
        <MenuItem
          icon={seen ? <UnreadIcon size={16} /> : <MailOpen size={16} />}
          onSelect={run(() => markRead(message, !seen))}
        >
          {seen ? 'Mark as unread' : 'Mark as read'}
        </MenuItem>
        <MenuItem icon={<Copy size={16} />} onSelect={run(() => navigator.clipboard.writeText(message.from.email))}>
          Copy sender address
        </MenuItem>
      </MenuContent>
    </MenuRoot>
  )
}
