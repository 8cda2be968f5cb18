import type { ConversationRows } from '../store/grouped-rows.ts'
import { listOrder, placeInList } from '../store/list-order.ts'
import type { LiveRowsSnapshot } from '../store/live-rows.ts'
import { groupConversations, type ListRow, listedRow, type RowTest } from './conversations.ts'
import { CONVERSATIONS_AT_ONCE, inSteps, inTurns } from './in-steps.ts'

/** About so many make the beginning of a list. Where they end is guessed from a sample. */
const NEWEST_CONVERSATIONS = 2000
const SAMPLE_EVERY = 100
const ROWS_OF_A_WINDOW = 50

/** A view's list and what it was made of. */
export interface MailListModel {
  readonly rows: readonly ListRow[]
  readonly snapshot: LiveRowsSnapshot
}

const knownIds = new WeakMap<readonly ListRow[], readonly string[]>()

/**
 * The ids of a list's rows; the very same for as long as only what the rows say changes. They are made along with a
 * long list, since one look into each of its rows takes longer than a change may.
 */
export function idsOf(rows: readonly ListRow[]): readonly string[] {
  const ids = knownIds.get(rows) ?? rows.map(({ id }) => id)
  knownIds.set(rows, ids)
  return ids
}

export function buildMailList(snapshot: LiveRowsSnapshot, lists: RowTest): MailListModel {
  return { rows: groupConversations(snapshot.conversations, lists), snapshot }
}

/**
 * The first rows of the list, made of the newest conversations alone; nothing when these are too few to fill a
 * window.
 */
export function beginningOfList({ conversations }: LiveRowsSnapshot, lists: RowTest): readonly ListRow[] | undefined {
  const dates: number[] = []
  for (let place = 0; place < conversations.length; place += SAMPLE_EVERY) {
    dates.push(conversations[place]?.[0]?.date ?? Number.NEGATIVE_INFINITY)
  }
  const since = dates.sort((a, b) => b - a)[NEWEST_CONVERSATIONS / SAMPLE_EVERY] ?? Number.NEGATIVE_INFINITY
  const isOnTop = ({ date, pinnedAt }: ListRow) => date >= since || pinnedAt !== undefined
  const newest = conversations.filter((members) => members.some(isOnTop))
  const rows = groupConversations(newest, lists).filter(isOnTop)
  return rows.length >= ROWS_OF_A_WINDOW ? rows : undefined
}

/**
 * The whole list without holding up the window, however many conversations there are. Answers what ends it early; the
 * list then never comes.
 */
export function buildMailListInSteps(
  snapshot: LiveRowsSnapshot,
  lists: RowTest,
  done: (model: MailListModel) => void
): () => void {
  // Sorting all rows at once would be a pause. Some are taken as marks, and what lies between two is sorted alone.
  const { conversations } = snapshot
  const marks = conversations
    .filter((_, place) => place % CONVERSATIONS_AT_ONCE === 0)
    .flatMap((members) => members.slice(0, 1))
    .sort(listOrder)
  const pieces = Array.from({ length: marks.length + 1 }, (): ListRow[] => [])
  const sortOut = (some: readonly ConversationRows[]) => {
    for (const row of groupConversations(some, lists)) pieces[placeInList(marks, row)]?.push(row)
  }
  const finish = () => {
    const rows = joined(pieces)
    knownIds.set(rows, joined(pieces.map(idsOf)))
    done({ rows, snapshot })
  }
  let stop = inSteps(conversations, sortOut, () => {
    stop = inTurns(pieces, (piece) => idsOf(piece.sort(listOrder)), finish)
  })
  return () => stop()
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

  const listed = ({ conversations }: LiveRowsSnapshot) =>
    changes
      .map((place) => listedRow(conversations[place] ?? [], lists))
      .filter((row) => row !== undefined)
      .sort(listOrder)
  return { rows: replaceRows(model.rows, listed(model.snapshot), listed(snapshot)), snapshot }
}

/** All in the order of lists. The rows between the changes are copied once, and not looked at. */
function replaceRows(rows: readonly ListRow[], gone: readonly ListRow[], come: readonly ListRow[]): readonly ListRow[] {
  const edits = [
    ...come.map((row) => ({ place: placeInList(rows, row), row })),
    ...gone.map((row) => ({ place: placeInList(rows, row), row: undefined }))
  ].sort((a, b) => a.place - b.place)
  const edited = <Item>(items: readonly Item[], itemOf: (row: ListRow) => Item): readonly Item[] => {
    const pieces: (readonly Item[])[] = []
    let next = 0
    for (const { place, row } of edits) {
      pieces.push(items.slice(next, place))
      if (row) pieces.push([itemOf(row)])
      next = row ? place : place + 1
    }
    return joined([...pieces, items.slice(next)])
  }
  const staysInPlace = (row: ListRow, index: number) => come[index] && listOrder(row, come[index]) === 0
  const keepsIds = gone.length === come.length && gone.every(staysInPlace)
  const newRows = edited(rows, (row) => row)
  knownIds.set(newRows, keepsIds ? idsOf(rows) : edited(idsOf(rows), ({ id }) => id))
  return newRows
}

/** Unlike `flat`, this copies memory and takes no item into its hand. */
function joined<Item>(pieces: readonly (readonly Item[])[]): Item[] {
  return ([] as Item[]).concat(...pieces)
}
