import { MailOpen, OctagonAlert } from 'lucide-react'
import { isBuilt } from '../../shared/not-yet.ts'
import { summarizeAgain } from '../insights/digest-queue.ts'
import { SparkleIcon } from '../kit/icons.tsx'
import { UnreadIcon } from '../kit/marks.tsx'
import { MenuItem, MenuSeparator } from '../kit/menu.tsx'
import { toastError } from '../state/toast-error.ts'
import type { MessageRow } from '../store/message-row.ts'
import { moveOutOfList, setConversationsSeen } from '../sync/conversation-actions.ts'
import { LabelItems } from './label-items.tsx'
import { SnoozeItems } from './snooze-items.tsx'

interface MoreItemsProps {
  readonly message: MessageRow
  readonly onRemoved: () => void
}

/** The rarer actions, and those that a narrow toolbar leaves out. */
export function MoreItems({ message, onRemoved }: MoreItemsProps) {
  const { seen } = message.flags
  return (
    <>
      <MenuItem
        icon={seen ? <UnreadIcon size={16} /> : <MailOpen size={16} />}
        onSelect={() => void setConversationsSeen([message], !seen).catch(toastError)}
      >
        {seen ? 'Mark as unread' : 'Mark as read'}
      </MenuItem>
      {isBuilt('ai-summaries') && (
        <MenuItem icon={<SparkleIcon size={16} />} onSelect={() => summarizeAgain(message.id)}>
          Regenerate summary
        </MenuItem>
      )}
      {isBuilt('smart-labels') && (
        <>
          <MenuSeparator />
          <LabelItems message={message} />
        </>
      )}
      <MenuSeparator />
      <SnoozeItems message={message} onRemoved={onRemoved} />
      <MenuSeparator />
      <MenuItem
        danger
        icon={<OctagonAlert size={16} />}
        onSelect={() => void moveOutOfList(message, 'junk').catch(toastError)}
      >
        Report spam
      </MenuItem>
    </>
  )
}
