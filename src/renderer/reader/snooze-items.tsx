import { Clock } from 'lucide-react'
import { MenuGroup, MenuItem } from '../kit/menu.tsx'
import { toastError } from '../state/toast-error.ts'
import { INBOX } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import { snoozeConversation } from '../sync/conversation-actions.ts'
import { unseenAnswers } from './auto-mark-read.ts'
import { snoozeOptions } from './snooze-options.ts'

interface SnoozeItemsProps {
  readonly message: MessageRow
  /** Called before the conversation leaves the list. */
  readonly onRemoved: () => void
}

/** Takes the conversation out of the inbox for some time. From elsewhere nothing would bring it there. */
export function SnoozeItems({ message, onRemoved }: SnoozeItemsProps) {
  return (
    <MenuGroup label="Snooze until…">
      {snoozeOptions(Date.now()).map(({ label, at }) => (
        <MenuItem
          key={label}
          icon={<Clock size={16} />}
          disabled={message.folder !== INBOX}
          onSelect={() => {
            onRemoved()
            snoozeConversation(message, at, unseenAnswers()).catch(toastError)
          }}
        >
          {label}
        </MenuItem>
      ))}
    </MenuGroup>
  )
}
