import type { MoveTarget } from '../../bridge/mail.ts'
import { answerableMessages, conversationMessages } from '../mailbox/conversations.ts'
import { folderRole } from '../mailbox/folders.ts'
import { useApp } from '../state/app.ts'
import { nextSurvivor } from '../state/selection.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import { listedMembers, listedRow, withoutConversations } from '../store/live-rows.ts'
import { scopeOf } from '../store/mail-identity.ts'
import type { MessageRow, StoredMessage } from '../store/message-row.ts'
import { getFullMessage } from '../store/messages.ts'
import { patchMessages } from '../store/patch-messages.ts'
import { slicesOf } from '../store/slices.ts'
import { withEarlyUndo } from './early-undo.ts'
import { tellIfLong } from './long-move.ts'
import { moveMessages, rowsThatLeave } from './move-messages.ts'
import * as marks from './pin-and-snooze.ts'
import { setSeen, setStarred } from './set-flags.ts'

// An action on a row of the list concerns its conversation as far as it lies in the row's folder: archiving
// from the inbox leaves the copies in Sent alone.

/** Thousands may be checked, and the window must not wait for all of them at once. */
const ROWS_AT_ONCE = 1000
const NONE: ReadonlySet<string> = new Set()

/** All messages of the rows' conversations in the rows' folders, newest first, in the order of the rows. */
export async function conversationMembers(rows: readonly MessageRow[]): Promise<MessageRow[]> {
  const members = new Map<string, MessageRow>()
  for (const some of slicesOf(rows, ROWS_AT_ONCE)) {
    for (const row of await readMembers(some)) members.set(row.id, row)
  }
  return [...members.values()]
}

async function readMembers(rows: readonly MessageRow[]): Promise<readonly MessageRow[]> {
  const wanted = new Set(rows.map(scopeOf))
  const threadIds = [...new Set(rows.map(({ threadId }) => threadId))]
  const cached = await db.messages
    .where('threadId')
    .anyOf(threadIds)
    .filter((row) => wanted.has(scopeOf(row)))
    .toArray()
  const scopes = Map.groupBy(
    cached.sort((a, b) => b.date - a.date),
    scopeOf
  )
  return rows.flatMap((row) => scopes.get(scopeOf(row)) ?? [row])
}

/** The same from memory where a list has them, so that a click's mark waits for no transaction. */
async function membersToMark(rows: readonly MessageRow[]): Promise<readonly MessageRow[]> {
  const [row] = rows
  return (rows.length === 1 && row && listedMembers(row)) || conversationMembers(rows)
}

/** Marking read concerns the whole conversation; marking unread only the given rows. */
export async function setConversationsSeen(rows: readonly MessageRow[], seen: boolean): Promise<void> {
  await setSeen(seen ? await membersToMark(rows) : rows, seen)
}

/** One star stands for a conversation: setting it stars the given row, clearing it clears all. */
export async function setConversationsStarred(rows: readonly MessageRow[], flagged: boolean): Promise<void> {
  const starred = (await membersToMark(rows)).filter(({ flags }) => flags.flagged)
  const withStar = new Set(starred.map(scopeOf))
  await setStarred(flagged ? rows.filter((row) => !withStar.has(scopeOf(row))) : starred, flagged)
}

export async function isConversationStarred(row: MessageRow): Promise<boolean> {
  return (await membersToMark([row])).some(({ flags }) => flags.flagged)
}

export async function toggleConversationStar(row: MessageRow): Promise<void> {
  await setConversationsStarred([row], !(await isConversationStarred(row)))
}

/** Stars all unless all have a star. */
export async function toggleConversationsStarred(rows: readonly MessageRow[]): Promise<void> {
  const starred = (await membersToMark(rows)).filter(({ flags }) => flags.flagged)
  const withStar = new Set(starred.map(scopeOf))
  await setConversationsStarred(
    rows,
    rows.some((row) => !withStar.has(scopeOf(row)))
  )
}

/** Pins the given rows, or unpins their whole conversations. */
export async function setConversationsPinned(rows: readonly MessageRow[], pinned: boolean): Promise<void> {
  await marks.setPinned(pinned ? rows : await conversationMembers(rows), pinned)
}

export async function snoozeConversation(row: MessageRow, until: number, unseen = NONE): Promise<void> {
  await marks.snooze(without(unseen, await conversationMembers([row])), until)
}

export async function setConversationLabel(row: MessageRow, labelId: string, on: boolean): Promise<void> {
  const members = await conversationMembers([row])
  await patchMessages(
    db,
    members
      .filter(({ labels }) => labels.includes(labelId) !== on)
      .map(({ id, labels }) => {
        return { id, patch: { labels: on ? [...labels, labelId] : labels.filter((label) => label !== labelId) } }
      })
  )
}

/**
 * Moves a row's conversation, but for what is unseen in it. When the open mail goes with it, the next row opens: at
 * once, as a key that is pressed again is meant for that one.
 */
export async function moveOutOfList(row: MessageRow, target: MoveTarget, unseen = NONE): Promise<boolean> {
  const openNext = (leaving: readonly MessageRow[]) => {
    const { selectedMailId, selectAdjacent, visibleIds, setVisibleIds } = useUi.getState()
    const leavingIds = new Set(leaving.map(({ id }) => id))
    if (selectedMailId === null || !leavingIds.has(selectedMailId)) return
    selectAdjacent(1, selectedMailId)
    // The list itself follows a little later, and at its end the next key would lead back to this row.
    setVisibleIds(visibleIds.filter((id) => !leavingIds.has(id)))
  }
  const leaving = rowsThatLeave(listedMembers(row) ?? [row], target)
  openNext(leaving)
  const move = async (isTakenBack: () => boolean) =>
    moveMessages(without(unseen, await conversationMembers([row])), target, {
      undoable: true,
      isTakenBack,
      conversations: true,
      beforeRemove: openNext
    })
  return (await withoutConversations(leaving, () => withEarlyUndo(move))) > 0
}

/** Moves the conversations of several rows and clears what was checked. Answers how many messages are moved. */
export function moveManyOutOfList(rows: readonly MessageRow[], target: MoveTarget): Promise<number> {
  const leaving = rowsThatLeave(rows, target)
  const { selectedMailId, visibleIds, selectMail, clearChecked } = useUi.getState()
  const leavingIds = new Set(leaving.map(({ id }) => id))
  if (selectedMailId !== null && leavingIds.has(selectedMailId)) {
    selectMail(nextSurvivor(visibleIds, selectedMailId, leavingIds))
  }
  if (leaving.length > 0) clearChecked()
  const move = async (isTakenBack: () => boolean) =>
    moveMessages(await conversationMembers(rows), target, {
      undoable: true,
      isTakenBack,
      conversations: true,
      // Of Gmail rows that stay in this list, copies may leave others.
      ...(leaving.length === 0 && { beforeRemove: clearChecked })
    })
  return tellIfLong(rows.length, () => withoutConversations(leaving, () => withEarlyUndo(move)))
}

/** The checked rows that are still listed, in the order of the list. Reading thousands would hold up a click. */
export async function checkedMessages(): Promise<MessageRow[]> {
  const { visibleIds, checked } = useUi.getState()
  const ids = visibleIds.filter((id) => checked.ids.has(id))
  const rows = new Map(ids.map((id) => [id, listedRow(id)]))
  const missing = ids.filter((id) => !rows.get(id))
  for (const some of slicesOf(missing, ROWS_AT_ONCE)) {
    for (const row of await db.messages.bulkGet(some)) if (row) rows.set(row.id, row)
  }
  return ids.flatMap((id) => rows.get(id) ?? [])
}

function without(unseen: ReadonlySet<string>, members: readonly MessageRow[]): readonly MessageRow[] {
  return members.filter(({ id }) => !unseen.has(id))
}

/** The message that an answer to the mail's conversation answers. */
export async function newestInConversation(mailId: string, unseen = NONE): Promise<StoredMessage | undefined> {
  const row = await db.messages.get(mailId)
  if (!row) return undefined
  const thread = await db.messages.where('threadId').equals(row.threadId).toArray()
  const shown = without(unseen, conversationMessages(row, thread, folderRole))
  return getFullMessage(db, (answerableMessages(row, shown, useApp.getState().accounts).at(-1) ?? row).id)
}
