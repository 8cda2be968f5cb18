import { listOrder, placeInList } from '../store/list-order.ts'
import type { LiveRowsSnapshot } from '../store/live-rows.ts'
import { slicesOf } from '../store/slices.ts'
import { groupConversations, type ListRow, listedRow, type RowTest } from './conversations.ts'

/** So many are looked through in a few milliseconds. */
export const CONVERSATIONS_AT_ONCE = 5000

/** A view's list and what it was made of. */
export interface MailListModel {
  readonly rows: readonly ListRow[]
  readonly snapshot: LiveRowsSnapshot
}

export function buildMailList(snapshot: LiveRowsSnapshot, lists: RowTest): MailListModel {
  return { rows: groupConversations(snapshot.conversations, lists), snapshot }
}

/**
 * The same without holding up the window, however many conversations there are. Answers what ends it early; the
 * list then never comes.
 */
export function buildMailListInSteps(
  snapshot: LiveRowsSnapshot,
  lists: RowTest,
  done: (model: MailListModel) => void
): () => void {
  const steps = slicesOf(snapshot.conversations, CONVERSATIONS_AT_ONCE).reverse()
  const rows: ListRow[] = []
  const next = () => {
    const step = steps.shift()
    if (step) rows.push(...groupConversations(step, lists))
    else done({ rows: rows.sort(listOrder), snapshot })
    timer = step && setTimeout(next)
  }
  let timer: ReturnType<typeof setTimeout> | undefined = setTimeout(next)
  return () => clearTimeout(timer)
}

/**
 * The list after a change. Where few conversations changed since the model was made, only they are looked at,
 * so that a star costs the same in a list of fifty and of fifty thousand; after greater changes there is no short cut.
 */
export function followMailList(
  model: MailListModel,
  snapshot: LiveRowsSnapshot,
  lists: RowTest
): MailListModel | undefined {
  const { version, changes } = snapshot
  if (version === model.snapshot.version) return model
  if (!changes || version !== model.snapshot.version + 1) return undefined

  const rows = model.rows.slice()
  const listed = ({ conversations }: LiveRowsSnapshot) =>
    changes.map((place) => listedRow(conversations[place] ?? [], lists)).filter((row) => row !== undefined)
  // All that was there goes first: a message may have been filed into another conversation.
  for (const row of listed(model.snapshot)) rows.splice(placeInList(rows, row), 1)
  for (const row of listed(snapshot)) rows.splice(placeInList(rows, row), 0, row)
  return { rows, snapshot }
}
