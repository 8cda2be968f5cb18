import { Copy, Ellipsis, Forward, Languages, MailOpen, ReplyAll } from 'lucide-react'
import type { MailMessage } from '../../shared/mail-message.ts'
import { isBuilt } from '../../shared/not-yet.ts'
import { useCanReplyAll } from '../composer/use-can-reply-all.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { UnreadIcon } from '../kit/marks.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { useApp } from '../state/app.ts'
import { translationLanguage } from '../state/languages.ts'
import { toastError } from '../state/toast-error.ts'
import { markRead } from '../sync/set-flags.ts'
import { respond } from './respond.ts'
import { showOriginal, translateMessage, useShownTranslation } from './translations.ts'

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
        {isBuilt('translation') && <TranslateItem message={message} />}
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

function TranslateItem({ message }: { readonly message: MailMessage }) {
  const target = useApp(({ prefs }) => translationLanguage(prefs.summaryLanguage))
  const isTranslated = useShownTranslation(message.id) !== undefined
  return (
    <MenuItem
      icon={<Languages size={16} />}
      onSelect={() => (isTranslated ? showOriginal(message.id) : void translateMessage(message, target))}
    >
      {isTranslated ? 'Show original' : `Translate to ${target}`}
    </MenuItem>
  )
}
