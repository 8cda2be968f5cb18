import { Archive, MailOpen, Pin, PinOff, Trash2, X } from 'lucide-react'
import type { MoveTarget } from '../../bridge/mail.ts'
import { IconButton } from '../kit/icon-button.tsx'
import { CheckMark, UnreadIcon } from '../kit/marks.tsx'
import { FOCUS_RING } from '../kit/styles.ts'
import { ToolbarGroup } from '../kit/toolbar-group.tsx'
import type { ListRow } from '../mailbox/conversations.ts'
import { comboLabel } from '../state/key-labels.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import type { MessageRow } from '../store/message-row.ts'
import {
  checkedMessages,
  moveManyOutOfList,
  setConversationsPinned,
  setConversationsSeen
} from '../sync/conversation-actions.ts'
import { MoveMenu } from './move-menu.tsx'

const MAX_SHOWN_COUNT = 999

/** In a narrow pane the buttons move together, or the last one would leave it. */
const closeRanks = '[&>[role=toolbar]]:min-w-0 [&>[role=toolbar]>*]:min-w-0 [&>[role=toolbar]>*]:shrink'

/** Acts on every checked conversation; it stands in the header's place while there are any. */
export function BulkActionBar({ rows, fill }: { readonly rows: readonly ListRow[]; readonly fill: boolean }) {
  const ids = useUi(({ checked }) => checked.ids)
  const checked = rows.filter(({ id }) => ids.has(id))
  const anyUnread = checked.some(({ flags }) => !flags.seen)
  const allPinned = checked.length > 0 && checked.every(({ pinnedAt }) => pinnedAt !== undefined)
  const move = (target: MoveTarget) => onChecked((messages) => moveManyOutOfList(messages, target))
  return (
    <header
      className={`drag-region flex h-[68px] shrink-0 items-center gap-2 px-3 ${closeRanks} ${fill ? 'pr-window-controls' : ''}`}
    >
      <SelectAll count={checked.length} all={checked.length > 0 && checked.length === rows.length} />
      <ToolbarGroup label="Checked mail">
        <MoveMenu rows={checked} onMove={(path) => move({ path })()} />
        <IconButton label="Archive (E)" onClick={move('archive')}>
          <Archive size={18} strokeWidth={1.8} />
        </IconButton>
        <IconButton label="Delete (#)" onClick={move('trash')}>
          <Trash2 size={18} strokeWidth={1.8} />
        </IconButton>
        <IconButton
          label={anyUnread ? 'Mark as Read' : 'Mark as Unread (U)'}
          onClick={onChecked((messages) => setConversationsSeen(messages, anyUnread))}
        >
          {anyUnread ? <MailOpen size={18} strokeWidth={1.8} /> : <UnreadIcon />}
        </IconButton>
        <IconButton
          label={allPinned ? 'Unpin' : 'Pin'}
          onClick={onChecked((messages) => setConversationsPinned(messages, !allPinned))}
        >
          {allPinned ? <PinOff size={18} strokeWidth={1.8} /> : <Pin size={18} strokeWidth={1.8} />}
        </IconButton>
      </ToolbarGroup>
      <IconButton
        label="Cancel selection (Esc)"
        size="lg"
        className="ml-auto"
        onClick={() => useUi.getState().clearChecked()}
      >
        <X size={19} strokeWidth={1.8} />
      </IconButton>
    </header>
  )
}

function SelectAll({ count, all }: { readonly count: number; readonly all: boolean }) {
  const { checkAll, clearChecked } = useUi.getState()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native checkbox can't carry the count.
    <button
      type="button"
      role="checkbox"
      aria-checked={all ? true : count > 0 ? 'mixed' : false}
      aria-label={`${all ? 'Deselect' : 'Select'} all, ${count} selected`}
      title={all ? 'Deselect all' : `Select all (${comboLabel(['Meta', 'a'])})`}
      onClick={() => (all ? clearChecked() : checkAll())}
      className={`no-drag flex h-9 shrink-0 items-center gap-1.5 rounded-full px-2 font-medium tabular-nums transition-colors hover:bg-fill ${FOCUS_RING}`}
    >
      <CheckMark checked={all} />
      {count > MAX_SHOWN_COUNT ? `${MAX_SHOWN_COUNT}+` : count}
    </button>
  )
}

/** A click handler that acts on the checked mail as it is stored then. */
function onChecked(action: (messages: readonly MessageRow[]) => Promise<unknown>): () => void {
  return () => {
    checkedMessages().then(action).catch(toastError)
  }
}
