/*
 * Chooses between pinning and unpinning for a set of rows. Both actions go through
 * `setConversationsPinned`, which takes a list, so a single mail is wrapped in one.
 */
import { Pin, PinOff } from 'lucide-react'
import type { MessageRow } from '../store/message-row.ts'
import { setConversationsPinned } from '../sync/conversation-actions.ts'
import type { BulkAction } from './mail-action.ts'

const pin: BulkAction = {
  label: 'Pin',
  icon: Pin,
  onMail: (mail) => setConversationsPinned([mail], true),
  onChecked: (rows) => setConversationsPinned(rows, true)
}

const unpin: BulkAction = {
  label: 'Unpin',
  icon: PinOff,
  onMail: (mail) => setConversationsPinned([mail], false),
  onChecked: (rows) => setConversationsPinned(rows, false)
}

/** Pins unless all are pinned. */
export function pinActionFor(rows: readonly Pick<MessageRow, 'pinnedAt'>[]): BulkAction {
  // `every` is true for an empty list, so without the length check no rows at all would give
  // `unpin`. One unpinned row among pinned ones gives `pin`.
  return rows.length > 0 && rows.every(({ pinnedAt }) => pinnedAt !== undefined) ? unpin : pin
}
