import { listOrder, placeInList } from '../store/list-order.ts'
import type { LiveRowsSnapshot, RowChange } from '../store/live-rows.ts'
import type { MessageRow } from '../store/message-row.ts'
import { foldConversations, isList, type ListedConversations, type ListRow, listRowOf } from './conversations.ts'

/** A view's list, with what it takes to follow the next change. */
export interface MailListModel {
  readonly rows: readonly ListRow[]
  readonly version: number
  readonly conversations: ListedConversations
}

/** Which rows the view lists, and in what order they come is that of lists. */
export type RowFilter = (rows: readonly MessageRow[]) => readonly MessageRow[]

export function buildMailList({ rows, version }: LiveRowsSnapshot, filter: RowFilter): MailListModel {
  const { list, conversations } = foldConversations(filter(rows))
  return { rows: list, version, conversations }
}

/**
 * The list after a change. Where few rows changed since the model was made, only their conversations are looked
 * at, so that a star costs the same in a list of fifty and of fifty thousand.
 */
export function followMailList(model: MailListModel, snapshot: LiveRowsSnapshot, filter: RowFilter): MailListModel {
  const { version, changes } = snapshot
  if (version === model.version) return model
  if (!changes || version !== model.version + 1) return buildMailList(snapshot, filter)

  const { conversations } = model
  const rows = model.rows.slice()
  for (const change of changes) {
    for (const touched of conversationsOf(change)) {
      const members = conversations.get(touched)
      if (members) rows.splice(placeInList(rows, listRowOf(members)), 1)
      const left = withChange(members, change, touched, filter)
      const [first, ...others] = left
      if (!first) {
        conversations.delete(touched)
        continue
      }
      const current = others.length === 0 ? first : left
      conversations.set(touched, current)
      const row = listRowOf(current)
      rows.splice(placeInList(rows, row), 0, row)
    }
  }
  return { rows, version, conversations }
}

/** One, or two when a message was filed into another conversation. */
function conversationsOf({ before, after }: RowChange): readonly MessageRow[] {
  if (!before || !after) return [before ?? after].filter((row) => row !== undefined)
  return sameConversation(before, after) ? [after] : [before, after]
}

function withChange(
  members: MessageRow | readonly MessageRow[] | undefined,
  { before, after }: RowChange,
  touched: MessageRow,
  filter: RowFilter
): readonly MessageRow[] {
  const previous = members === undefined ? [] : isList(members) ? members : [members]
  const others = previous.filter(({ id }) => id !== before?.id && id !== after?.id)
  const added = after && sameConversation(after, touched) ? filter([after]) : []
  return [...others, ...added].sort(listOrder)
}

function sameConversation(a: MessageRow, b: MessageRow): boolean {
  return a.accountId === b.accountId && a.threadId === b.threadId
}
