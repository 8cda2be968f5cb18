import { summarizeAgain } from '../insights/digests/digest-queue.ts'
import { SparkleIcon } from '../kit/icons.tsx'
import { MenuItem, MenuSeparator } from '../kit/menu.tsx'
import type { MailAction } from '../mail-actions/mail-action.ts'
import { reportSpam } from '../mail-actions/move.ts'
import { readActionFor } from '../mail-actions/read-mark.ts'
import { toastError } from '../state/toast-error.ts'
import type { MessageRow } from '../store/message-row.ts'
import { unseenAnswers } from './auto-mark-read.ts'
import { LabelItems } from './label-items.tsx'
import { SnoozeItems } from './snooze-items.tsx'

interface MoreItemsProps {
  readonly message: MessageRow
  readonly onRemoved: () => void
}

/** The rarer actions, and those that a narrow toolbar leaves out. */
export function MoreItems({ message, onRemoved }: MoreItemsProps) {
  const item = (action: MailAction, danger = false) => (
    <MenuItem
      danger={danger}
      icon={<action.icon size={16} />}
      onSelect={() => void action.onMail(message, unseenAnswers()).catch(toastError)}
    >
      {action.label}
    </MenuItem>
  )
  return (
    <>
      {item(readActionFor([message]))}
      <MenuItem icon={<SparkleIcon size={16} />} onSelect={() => summarizeAgain(message.id)}>
        Regenerate summary
      </MenuItem>
      <MenuSeparator />
      <LabelItems message={message} />
      <MenuSeparator />
      <SnoozeItems message={message} onRemoved={onRemoved} />
      <MenuSeparator />
      {item(reportSpam, true)}
    </>
  )
}
