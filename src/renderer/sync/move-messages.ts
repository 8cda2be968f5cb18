import { Dexie } from 'dexie'
import type { MoveTarget } from '../../bridge/mail.ts'
import { DRAFTS_STAY_MESSAGE } from '../../shared/gmail-labels.ts'
import { lacksFolder, loadFolders } from '../mailbox/folders.ts'
import { isKeptFrom } from '../mailbox/list-view.ts'
import { getBridge } from '../state/bridge.ts'
import { toastAccountError, toastError } from '../state/toast-error.ts'
import { useUi } from '../state/ui.ts'
import { db } from '../store/database.ts'
import {
  type Departure,
  detachMessages,
  forgetStayingRows,
  newMoveId,
  putBackHeldMessages,
  restoreHeldMessages,
  settleHeldMessages,
  unfinishedMoves
} from '../store/held-moves.ts'
import { conversationKey } from '../store/mail-identity.ts'
import type { MessageRow } from '../store/message-row.ts'
import { type Relabelled, relabelRows, revertLabels } from '../store/relabel-rows.ts'
import { isAlreadyIn } from './already-in.ts'
import { isGmailDraft, outcomeOfMove } from './gmail-moves.ts'
import { tellIfLong } from './long-move.ts'
import { awaitCopies } from './mail-underway.ts'
import { holdRows, releaseRows, trackMoved } from './move-revisions.ts'
import { alreadyThereText, movedText } from './move-texts.ts'
import {
  cachedProjections,
  gmailIdsOf,
  type ServerBatch,
  serverBatches,
  serverIdentity,
  uniqueServerMessages
} from './server-messages.ts'
import { sendUnsentFlags } from './set-flags.ts'
import { holdForUndo } from './undo-window.ts'

export interface MoveOptions {
  readonly silent?: boolean
  /** Wait a moment before the server is asked, and offer to take the move back. */
  readonly undoable?: boolean
  /** Asked when the notice is due: whoever was faster than it needs no offer. */
  readonly isTakenBack?: () => boolean
  /** Count conversations in what the user is told. */
  readonly conversations?: boolean
  /** Gets the rows that are about to leave the cache, or the view. */
  readonly beforeRemove?: (rows: readonly MessageRow[]) => void
}

type MoveListener = (accountId: string, target: MoveTarget, mails: readonly MessageRow[]) => void

const moveListeners = new Set<MoveListener>()

/** Tells whenever a server has moved mail for us. Returns how to stop. */
export function onMoved(listener: MoveListener): () => void {
  moveListeners.add(listener)
  return () => {
    moveListeners.delete(listener)
  }
}

/**
 * Moves messages: at once in the cache, then on their servers. Answers how many were moved, or are held until
 * the user can no longer take the move back.
 */
export async function moveMessages(
  rows: readonly MessageRow[],
  target: MoveTarget,
  { silent = false, undoable = false, conversations = false, isTakenBack, beforeRemove }: MoveOptions = {}
): Promise<number> {
  const { pushToast } = useUi.getState()
  const movable = rows.filter((row) => !isGmailDraft(row))
  if (movable.length < rows.length) toastError(new Error(DRAFTS_STAY_MESSAGE))
  const candidates = uniqueServerMessages(movable.filter((row) => !isAlreadyIn(row, target)))
  const [subject] = candidates
  if (!subject) {
    if (movable[0] && !silent) pushToast({ message: alreadyThereText(movable[0], target) })
    return 0
  }

  const departure = await takeAway(candidates, target, beforeRemove)
  const { moving } = departure
  const textFor = (count: number) => {
    if (!conversations) return movedText(subject, target, count, 'messages')
    const shown = count === moving.length ? new Set(moving.map(conversationKey)).size : count
    return movedText(subject, target, shown, 'conversations')
  }

  if (!undoable || moving.length === 0) {
    const count = await send(departure)
    if (count > 0 && !silent) pushToast({ message: textFor(count) })
    return count
  }
  const undo = holdForUndo(
    departure.removed.map(({ id }) => id),
    { send: () => send(departure), putBack: () => cancel(departure) }
  )
  if (!silent) {
    const run = () => void tellIfLong(new Set(moving.map(conversationKey)).size, () => takeBack(undo))
    if (isTakenBack?.()) run()
    else pushToast({ message: textFor(moving.length), action: { label: 'Undo', run } })
  }
  return moving.length
}

/** Those of the rows that a move will take out of the list, as far as they themselves can tell. */
export function rowsThatLeave(rows: readonly MessageRow[], target: MoveTarget): readonly MessageRow[] {
  const moving = rows.filter((row) => !isGmailDraft(row) && !isAlreadyIn(row, target))
  return leavingTheList(outcomeOfMove(moving, moving, target))
}

function leavingTheList({ removed, relabelled }: Pick<Departure, 'removed' | 'relabelled'>): readonly MessageRow[] {
  const { view } = useUi.getState()
  return [...removed, ...relabelled.map(({ after }) => after).filter((row) => isKeptFrom(view, row))]
}

/**
 * Sends the moves that an earlier page has left, as when the program was quit during the time for an undo. A
 * server that has made one already finds nothing to move. Resolves once no sync can bring their mail back.
 */
export async function finishHeldMoves(): Promise<void> {
  for (const departure of await unfinishedMoves(db)) {
    trackMoved(departure.removed.map(({ id }) => id))
    awaitCopies(departure.removed, departure.target)
    void send({ ...departure, resumed: true })
  }
}

async function cancel(departure: Departure): Promise<void> {
  await forgetStayingRows(db, departure, departure.moving)
  await putBackHeldMessages(db, departure.moveId, departure.removed)
  await revertLabels(db, departure.relabelled)
}

async function takeBack(undo: () => Promise<boolean>): Promise<void> {
  try {
    if (await undo()) useUi.getState().pushToast({ message: 'Action undone' })
  } catch (error) {
    toastError(error, 'Could not undo.')
  }
}

async function takeAway(
  candidates: readonly MessageRow[],
  target: MoveTarget,
  beforeRemove: MoveOptions['beforeRemove']
): Promise<Departure> {
  const moveId = newMoveId()
  return db.transaction('rw', db.messages, db.heldMoves, async () => {
    const cached = await cachedProjections(db, candidates)
    const { removed, relabelled } = outcomeOfMove(cached, candidates, target)
    const leaving = leavingTheList({ removed, relabelled })
    // It may read and write the database on its own account.
    if (beforeRemove && leaving.length > 0) Dexie.ignoreTransaction(() => beforeRemove(leaving))
    trackMoved(removed.map(({ id }) => id))
    awaitCopies(removed, target)
    const present = new Set(cached.map(serverIdentity))
    const moving = candidates.filter((row) => present.has(serverIdentity(row)))
    const departure = { moveId, target, moving, removed, relabelled }
    await detachMessages(db, departure)
    await relabelRows(db, relabelled)
    return departure
  })
}

async function send(departure: Departure): Promise<number> {
  // The oldest go first: a folder shows first what came into it last.
  const inOrder = departure.moving.toSorted((one, other) => one.uid - other.uid)
  const counts = await Promise.all(serverBatches(inOrder).map((batch) => sendBatch(batch, departure)))
  return counts.reduce((sum, count) => sum + count, 0)
}

/**
 * Answers how many messages the server has moved: all of the batch, or none. Should the database fail here, the
 * next start finds the held rows and sends their move again.
 */
async function sendBatch(batch: ServerBatch, departure: Departure): Promise<number> {
  const { moveId, target, removed, relabelled, resumed } = departure
  const { accountId, folder, uidValidity, mails } = batch
  const gmailMessageIds = gmailIdsOf(batch)
  const named =
    gmailMessageIds.length > 0 ? { uids: [], gmailMessageIds } : { uids: mails.map(({ uid }) => uid), uidValidity }
  const identities = new Set(mails.map(serverIdentity))
  const taken = removed.filter((row) => identities.has(serverIdentity(row)))
  try {
    // What it was marked with before the earlier page ended: its next copy has another number.
    if (resumed) await sendUnsentFlags(accountId).catch(logStoreFailure)
    await getBridge().mail.move({ accountId, folder, ...named, target, ...(resumed && { resumed }) })
  } catch (error) {
    const stayed = relabelled.filter(({ before }) => identities.has(serverIdentity(before)))
    await putBackRefused(moveId, taken, mails, stayed).catch(logStoreFailure)
    toastAccountError(
      accountId,
      error,
      mails.length === 1 ? 'Could not move the message.' : 'Could not move the messages.'
    )
    await forgetStayingRows(db, departure, mails).catch(logStoreFailure)
    return 0
  }
  // The server has made the folder for this move.
  if (typeof target === 'string' && lacksFolder(accountId, target)) void loadFolders(accountId)
  await settleHeldMessages(db, moveId, taken).catch(logStoreFailure)
  // Last: without the row that was moved, the next start could not settle those that followed it.
  await forgetStayingRows(db, departure, mails).catch(logStoreFailure)
  for (const listener of moveListeners) listener(accountId, target, mails)
  return mails.length
}

async function putBackRefused(
  moveId: string,
  rows: readonly MessageRow[],
  moving: readonly MessageRow[],
  stayed: readonly Relabelled[]
): Promise<void> {
  const ids = rows.map(({ id }) => id)
  // Or an answer that comes in between would bring them back without what only this computer knows.
  holdRows(ids)
  try {
    await restoreHeldMessages(
      db,
      ids.map((id) => [moveId, id]),
      moving.filter(({ gmailMessageId }) => gmailMessageId !== undefined)
    )
    await revertLabels(db, stayed)
  } finally {
    releaseRows(ids)
  }
}

function logStoreFailure(error: unknown): void {
  console.error('[store]', error)
}
