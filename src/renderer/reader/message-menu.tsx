import { Copy, Ellipsis, Languages } from 'lucide-react'
import type { MailMessage } from '../../shared/mail-message.ts'
import { useCanReplyAll } from '../composer/use-can-reply-all.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { MenuContent, MenuItem, MenuRoot, MenuTrigger } from '../kit/menu.tsx'
import { forward, replyAll } from '../mail-actions/answer.ts'
import type { MailAction } from '../mail-actions/mail-action.ts'
import { readActionFor } from '../mail-actions/read-mark.ts'
import { useApp } from '../state/app.ts'
import { translationLanguage } from '../state/languages.ts'
import { toastError } from '../state/toast-error.ts'
import { markRead } from '../sync/set-flags.ts'
import { respond } from './respond.ts'
import { showOriginal, translateMessage, useShownTranslation } from './translations.ts'

/** What can be done with one message of a conversation, apart from the others. */
export function MessageMenu({ message }: { readonly message: MailMessage }) {
  const canReplyAll = useCanReplyAll(message)
  const run = (action: () => Promise<unknown>) => () => void action().catch(toastError)
  // The actions lend only their words and icons: they would concern the whole conversation.
  const item = ({ label, icon: Icon }: MailAction, onThisMessage: () => Promise<unknown>) => (
    <MenuItem icon={<Icon size={16} />} onSelect={run(onThisMessage)}>
      {label}
    </MenuItem>
  )
  return (
    <MenuRoot>
      <MenuTrigger>
        <IconButton label="Message options" size="sm">
          <Ellipsis size={17} />
        </IconButton>
      </MenuTrigger>
      <MenuContent>
        {canReplyAll && item(replyAll, () => respond(message, 'reply', { all: true }))}
        {item(forward, () => respond(message, 'forward'))}
        <TranslateItem message={message} />
        {item(readActionFor([message]), () => markRead(message, !message.flags.seen))}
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
