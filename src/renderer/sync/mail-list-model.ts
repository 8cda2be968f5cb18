import { placeInList } from '../store/list-order.ts'
import type { LiveRowsSnapshot } from '../store/live-rows.ts'
import { groupConversations, type ListRow, listedRow, type RowTest } from './conversations.ts'

/** A view's list and what it was made of. */
export interface MailListModel {
  readonly rows: readonly ListRow[]
  readonly snapshot: LiveRowsSnapshot
}

export function buildMailList(snapshot: LiveRowsSnapshot, lists: RowTest): MailListModel {
  return { rows: groupConversations(snapshot.conversations, lists), snapshot }
}

/**
 * The list after a change. Where few conversations changed since the model was made, only they are looked at,
 * so that a star costs the same in a list of fifty and of fifty thousand.
 */
export function followMailList(model: MailListModel, snapshot: LiveRowsSnapshot, lists: RowTest): MailListModel {
  const { version, changes } = snapshot
  if (version === model.snapshot.version) return model
  if (!changes || version !== model.snapshot.version + 1) return buildMailList(snapshot, lists)

  const rows = model.rows.slice()
  const listed = ({ conversations }: LiveRowsSnapshot) =>
    changes.map((place) => listedRow(conversations[place] ?? [], lists)).filter((row) => row !== undefined)
  // All that was there goes first: a message may have been filed into another conversation.
  for (const row of listed(model.snapshot)) rows.splice(placeInList(rows, row), 1)
  for (const row of listed(snapshot)) rows.splice(placeInList(rows, row), 0, row)
  return { rows, snapshot }
}
