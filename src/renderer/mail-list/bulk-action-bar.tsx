/*
 * Shows the actions for checked conversations, with a checkbox that carries their count. The
 * checked ids live in the ui store, and the bar matches them with its `rows` to get the count and
 * to decide between read and unread, pin and unpin. A click doesn't use those rows: `runOnChecked`
 * asks `checkedMessages` for the mail and hands the answer to the action.
 */
import { X } from 'lucide-react'
import { IconButton } from '../kit/icon-button.tsx'
import { CheckMark } from '../kit/marks.tsx'
import { FOCUS_RING } from '../kit/styles.ts'
import { ToolbarGroup } from '../kit/toolbar-group.tsx'
import { type BulkAction, labelWithKey, menuLabelOf } from '../mail-actions/mail-action.ts'
import { archive, moveTo, trash } from '../mail-actions/move.ts'
import { pinActionFor } from '../mail-actions/pin.ts'
import { readActionFor } from '../mail-actions/read-mark.ts'
import type { ListRow } from '../mailbox/conversations.ts'
import { comboLabel } from '../state/key-labels.ts'
import { toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { checkedMessages } from '../sync/conversation-actions.ts'
import { MoveMenu } from './move-menu.tsx'

/**
 * 999 is still written out; from 1000 on the button says `999+`, which keeps it from growing.
 */
const MAX_SHOWN_COUNT = 999

/** In a narrow pane the buttons move together, or the last one would leave it. */
const closeRanks = '[&>[role=toolbar]]:min-w-0 [&>[role=toolbar]>*]:min-w-0 [&>[role=toolbar]>*]:shrink'

/** Acts on every checked conversation; it stands in the header's place while there are any. */
export function BulkActionBar({ rows, fill }: { readonly rows: readonly ListRow[]; readonly fill: boolean }) {
  const ids = useUi(({ checked }) => checked.ids)
  // An id whose row isn't in `rows` counts for neither the number nor the choice of actions.
  const checked = rows.filter(({ id }) => ids.has(id))
  // One unread row is enough for "Mark as Read"; only when all are read does the button mark them
  // unread.
  const readAction = readActionFor(checked)
  return (
    <header
      className={`drag-region flex h-[68px] shrink-0 items-center gap-2 px-3 ${closeRanks} ${fill ? 'pr-window-controls' : ''}`}
    >
      <SelectAll count={checked.length} all={checked.length > 0 && checked.length === rows.length} />
      <ToolbarGroup label="Checked mail">
        <MoveMenu rows={checked} onMove={(path) => runOnChecked(moveTo(path))} />
        <BulkButton action={archive} />
        <BulkButton action={trash} />
        <BulkButton action={readAction} label={menuLabelOf(readAction)} />
        <BulkButton action={pinActionFor(checked)} />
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

/**
 * With 3 of 10 rows checked the state is `mixed` and a click checks the rest; only when all are
 * checked does a click clear them. The caller passes `all` as false for an empty list, which would
 * otherwise count as fully checked, 0 of 0. `getState` is enough here, because only functions are
 * taken from the store and the changing values come as props.
 */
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

/**
 * Without a `label`, `labelWithKey` falls back to the action's own; either way the key is added if
 * there is one.
 */
function BulkButton({ action, label }: { readonly action: BulkAction; readonly label?: string }) {
  return (
    <IconButton label={labelWithKey(action, label)} onClick={() => runOnChecked(action)}>
      <action.icon size={18} strokeWidth={1.8} />
    </IconButton>
  )
}

/** Acts on the checked mail as it is stored now. */
function runOnChecked(action: BulkAction): void {
  // `onChecked` is passed on detached from its action, so a handler must not use `this`. The one
  // `catch` at the end covers both fetching the mail and acting on it.
  checkedMessages().then(action.onChecked).catch(toastError)
}
