import { type ConversationRows, GroupedRows } from '../store/grouped-rows.ts'
import type { MessageRow } from '../store/message-row.ts'

/** Sorts rows into their conversations, as the store hands them to lists and counts. */
export function groupRows(rows: Iterable<MessageRow>): readonly ConversationRows[] {
  const grouped = new GroupedRows()
  for (const row of rows) grouped.set(row)
  return grouped.handOut().conversations
}
