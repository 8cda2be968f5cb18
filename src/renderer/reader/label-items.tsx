import { Tag } from 'lucide-react'
import { useLabels } from '../insights/labels/use-labels.ts'
import { SmartLabelIcon } from '../kit/icons.tsx'
import { MenuGroup, MenuItem } from '../kit/menu.tsx'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import type { MessageRow } from '../store/message-row.ts'
import { setConversationLabel } from '../sync/conversation-actions.ts'

/** Puts smart labels on the conversation and takes them off. */
export function LabelItems({ message }: { readonly message: MessageRow }) {
  const labels = useLabels()
  return (
    <MenuGroup label="Smart labels">
      {labels?.length === 0 && (
        <MenuItem icon={<Tag size={16} />} onSelect={() => useUi.getState().openSettings('labels')}>
          Set up smart labels…
        </MenuItem>
      )}
      {labels?.map(({ id, name, color }) => {
        const checked = message.labels.includes(id)
        return (
          <MenuItem
            key={id}
            icon={<SmartLabelIcon size={17} color={color} />}
            checked={checked}
            onSelect={() => void setConversationLabel(message, id, !checked).catch(toastError)}
          >
            {name}
          </MenuItem>
        )
      })}
    </MenuGroup>
  )
}
