import type { SyncRequest, SyncResult } from '../../bridge/mail.ts'
import { singleFlightByKey } from '../../shared/single-flight.ts'
import type { FolderReference } from '../mailbox/folders.ts'
import { getBridge } from '../state/bridge.ts'
import { applySyncResult } from '../store/apply-sync-result.ts'
import { db } from '../store/database.ts'
import { nextFlagPage, nextGmailFlagPage } from '../store/flag-pages.ts'
import { folderKey, INBOX } from '../store/mail-keys.ts'
import type { StoredMessage } from '../store/message-row.ts'
import { isGmailCheckpoint, type SyncState } from '../store/sync-state.ts'
import { unsentReadMarks } from '../store/unsent-read-marks.ts'
import { configuredAccount, usesGmailApi } from './configured-account.ts'
import { currentFlagRevision, flagsChangedSince, hasPendingFlags } from './flag-revisions.ts'
import { currentMoveRevision, movedSince } from './move-revisions.ts'
import { sendUnsentReadMarks } from './set-flags.ts'
import { countAsSync } from './sync-activity.ts'

const INITIAL_SYNC_LIMIT = 50
/** What is left after these is taken up by the next sync. */
const MAX_PASSES_PER_SYNC = 8
const GMAIL_RECONCILE_PAGE_SIZE = 20

interface Pass {
  readonly fresh: readonly string[]
  readonly caughtUp: boolean
}

/** Brings the copy of a folder up to date. Answers the ids of the mail that is new to the user. */
export const pullFolder = singleFlightByKey(
  (folder: FolderReference) => countAsSync(() => pull(folder)),
  ({ accountId, folder }) => folderKey(accountId, folder)
)

async function pull(folder: FolderReference): Promise<string[]> {
  const fresh: string[] = []
  for (let pass = 0; pass < MAX_PASSES_PER_SYNC; pass++) {
    const { fresh: ids, caughtUp } = await pullOnce(folder)
    fresh.push(...ids)
    if (caughtUp) break
  }
  await sendUnsentReadMarks(folder.accountId)
  return fresh
}

async function pullOnce({ accountId, folder }: FolderReference): Promise<Pass> {
  const checkpoint = await db.syncStates.get([accountId, folder])
  const overGmail = usesGmailApi(configuredAccount(accountId))
  const request = overGmail
    ? await gmailRequest(accountId, folder, checkpoint)
    : await imapRequest(accountId, folder, checkpoint)

  // Read right before sending: what the user does from here on wins over the answer.
  const flagRevision = currentFlagRevision()
  const moveRevision = currentMoveRevision()
  const result = await getBridge().mail.sync(request)
  if (usesGmailApi(configuredAccount(accountId)) !== overGmail) {
    throw new Error('Mail access changed while syncing. Refresh to continue.')
  }

  const gmailFlagScanId = request.reconcileGmailMessageIds?.at(-1)
  const unsentMarks = await unsentReadMarks(db)
  const added = await applySyncResult(db, result, {
    hasPendingFlags: (id) => hasPendingFlags(id) || unsentMarks.has(id) || flagsChangedSince(id, flagRevision),
    movedAway: (id) => movedSince(id, moveRevision),
    ...(gmailFlagScanId !== undefined && { gmailFlagScanId })
  })
  return {
    fresh: added.filter((message) => isNews(message, result, checkpoint)).map(({ id }) => id),
    caughtUp: overGmail ? !result.gmailHasMoreChanges : isCaughtUp(result, checkpoint)
  }
}

async function imapRequest(accountId: string, folder: string, checkpoint: SyncState | undefined): Promise<SyncRequest> {
  const { createdAt } = configuredAccount(accountId)
  if (!checkpoint) return { accountId, folder, limit: INITIAL_SYNC_LIMIT, ...markOldMailRead(folder, createdAt) }
  const { uidValidity, highestUid } = checkpoint
  const flagScanUid = isGmailCheckpoint(checkpoint) ? undefined : checkpoint.flagScanUid
  const reconcileUids = await nextFlagPage(db, accountId, folder, flagScanUid)
  return {
    accountId,
    folder,
    uidValidity,
    sinceUid: highestUid,
    limit: INITIAL_SYNC_LIMIT,
    ...(reconcileUids.length > 0 && { reconcileUids })
  }
}

async function gmailRequest(
  accountId: string,
  folder: string,
  checkpoint: SyncState | undefined
): Promise<SyncRequest> {
  const { createdAt } = configuredAccount(accountId)
  const { gmailHistoryId, gmailFlagScanId } = checkpoint && isGmailCheckpoint(checkpoint) ? checkpoint : {}
  const reconcileGmailMessageIds = await nextGmailFlagPage(
    db,
    accountId,
    folder,
    gmailFlagScanId,
    GMAIL_RECONCILE_PAGE_SIZE
  )
  return {
    accountId,
    folder,
    limit: INITIAL_SYNC_LIMIT,
    ...(gmailHistoryId !== undefined && { gmailHistoryId }),
    ...(!checkpoint && markOldMailRead(folder, createdAt)),
    ...(reconcileGmailMessageIds.length > 0 && { reconcileGmailMessageIds })
  }
}

/** A new account starts without a backlog: what was unread before it was added counts as read. */
function markOldMailRead(folder: string, createdAt: number): Pick<SyncRequest, 'markReadBefore'> {
  return folder === INBOX && createdAt > 0 ? { markReadBefore: createdAt } : {}
}

/** Mail that a repaired checkpoint fetches again is no news. */
function isNews({ uid }: StoredMessage, { reset }: SyncResult, checkpoint: SyncState | undefined): boolean {
  if (reset || !checkpoint || isGmailCheckpoint(checkpoint)) return true
  return uid > (checkpoint.repairThroughUid ?? 0)
}

function isCaughtUp(result: SyncResult, checkpoint: SyncState | undefined): boolean {
  // Not by the mail that came: a pass may have got on only by passing some over.
  return result.highestUid <= (checkpoint && !result.reset ? checkpoint.highestUid : 0)
}
