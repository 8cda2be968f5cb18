import type { SyncRequest, SyncResult } from '../../bridge/mail.ts'
import { singleFlightByKey } from '../../shared/single-flight.ts'
import type { FolderReference } from '../mailbox/folders.ts'
import { getBridge } from '../state/bridge.ts'
import { applySyncResult } from '../store/apply-sync-result.ts'
import { db } from '../store/database.ts'
import { nextFlagPage } from '../store/flag-pages.ts'
import { folderKey, INBOX } from '../store/mail-identity.ts'
import type { StoredMessage } from '../store/message-row.ts'
import { dueMissing, earlyRetry, missingId } from '../store/missing-mail.ts'
import { slicesOf } from '../store/slices.ts'
import { isGmailCheckpoint, type MissingMail, type SyncState } from '../store/sync-state.ts'
import { unsentMarks } from '../store/unsent-marks.ts'
import { sendUnsentAnsweredMarks } from './answered-marks.ts'
import { configuredAccount, usesGmailApi } from './configured-account.ts'
import { currentFlagRevision, flagsChangedSince, hasPendingFlags } from './flag-revisions.ts'
import { gmailRechecks } from './gmail-rechecks.ts'
import { currentMoveRevision, movedSince } from './move-revisions.ts'
import { syncFailures } from './report-sync-failure.ts'
import { sendUnsentFlags } from './set-flags.ts'
import { countAsSync } from './sync-activity.ts'
import { refreshIn } from './sync-schedule.ts'

const INITIAL_SYNC_LIMIT = 50
/** What is left after these is taken up by the next sync. */
const MAX_PASSES_PER_SYNC = 8
/** Few: a server can take seconds over each, and whatever the user does waits meanwhile. */
const MISSING_AT_ONCE = 10
const MIN_RETRY_MS = 30_000

interface Pass {
  readonly fresh: readonly string[]
  readonly cameAny: boolean
  readonly caughtUp: boolean
  /** Mail is left over, and so soon it can be had. */
  readonly resumeInMs: number | undefined
}

/** The new mail that looks have brought before they failed, by folder. */
const beforeFailure = new Map<string, readonly string[]>()

/** Brings the copy of a folder up to date. Answers the ids of the mail that is new to the user. */
export const pullFolder = singleFlightByKey(
  (folder: FolderReference) => countAsSync(() => pull(folder)),
  ({ accountId, folder }) => folderKey(accountId, folder)
)

/** What `pullFolder` would have answered, had it not failed. Told once: no later look finds this mail new. */
export function takeNewsBeforeFailure({ accountId, folder }: FolderReference): readonly string[] {
  const key = folderKey(accountId, folder)
  const ids = beforeFailure.get(key) ?? []
  beforeFailure.delete(key)
  return ids
}

async function pull(folder: FolderReference): Promise<string[]> {
  const fresh: string[] = []
  try {
    await pullInto(fresh, folder)
  } catch (error) {
    beforeFailure.set(folderKey(folder.accountId, folder.folder), fresh)
    throw error
  }
  return fresh
}

async function pullInto(fresh: string[], folder: FolderReference): Promise<void> {
  const startedAt = Date.now()
  for (let pass = 0; pass < MAX_PASSES_PER_SYNC; pass++) {
    const { fresh: ids, caughtUp, resumeInMs } = await pullOnce(folder)
    fresh.push(...ids)
    const last = caughtUp || pass === MAX_PASSES_PER_SYNC - 1
    if (last && resumeInMs !== undefined) refreshIn(resumeInMs)
    else if (last) fresh.push(...(await pullMissing(folder, startedAt)))
    if (last) break
  }
  await sendUnsentFlags(folder.accountId)
  await sendUnsentAnsweredMarks(folder.accountId)
}

/** Asks again for what earlier looks have missed, as long as it comes. New mail is here by then and didn't wait for it. */
async function pullMissing(folder: FolderReference, lookBeganAt: number): Promise<string[]> {
  const fresh: string[] = []
  const due = dueMissing(await missingIn(folder), lookBeganAt, syncFailures.isAwaited(folder))
  for (const missedIds of slicesOf(due, MISSING_AT_ONCE)) {
    try {
      const pass = await pullOnce(folder, missedIds)
      fresh.push(...pass.fresh)
      if (pass.resumeInMs !== undefined) refreshIn(pass.resumeInMs)
      if (!pass.cameAny) break
    } catch (error) {
      // The look itself went well, and a later one asks again.
      console.warn('[sync] missing mail could not be asked for:', error)
      break
    }
  }
  const retryAt = earlyRetry(await missingIn(folder), lookBeganAt)
  if (retryAt !== undefined) refreshIn(Math.max(retryAt - Date.now(), MIN_RETRY_MS))
  return fresh
}

async function missingIn({ accountId, folder }: FolderReference): Promise<readonly MissingMail[]> {
  return (await db.syncStates.get([accountId, folder]))?.missing ?? []
}

async function pullOnce({ accountId, folder }: FolderReference, missedIds: readonly string[] = []): Promise<Pass> {
  const checkpoint = await db.syncStates.get([accountId, folder])
  const overGmail = usesGmailApi(configuredAccount(accountId))
  const { ids: recheckIds = [], ...scanned } =
    overGmail && checkpoint && isGmailCheckpoint(checkpoint) ? await gmailRechecks(checkpoint, Date.now()) : {}
  const request = {
    ...(overGmail
      ? gmailRequest(accountId, folder, checkpoint, recheckIds)
      : await imapRequest(accountId, folder, checkpoint)),
    ...(missedIds.length > 0 && { missedIds })
  }

  // Read right before sending: what the user does from here on wins over the answer.
  const flagRevision = currentFlagRevision()
  const moveRevision = currentMoveRevision()
  const result = await getBridge().mail.sync(request)
  if (usesGmailApi(configuredAccount(accountId)) !== overGmail) {
    throw new Error('Mail access changed while syncing. Refresh to continue.')
  }

  const unsentRead = await unsentMarks(db, 'unsentReadMarks')
  const unsentStars = await unsentMarks(db, 'unsentStars')
  const added = await applySyncResult(db, result, {
    hasPendingFlags: (id) =>
      hasPendingFlags(id) || unsentRead.has(id) || unsentStars.has(id) || flagsChangedSince(id, flagRevision),
    movedAway: (id) => movedSince(id, moveRevision),
    ...scanned
  })
  return {
    fresh: added.filter((message) => isNews(message, result, checkpoint)).map(({ id }) => id),
    cameAny: result.messages.length > 0,
    caughtUp: overGmail ? isGmailCaughtUp(result) : isCaughtUp(result, checkpoint),
    resumeInMs: result.resumeInMs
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

function gmailRequest(
  accountId: string,
  folder: string,
  checkpoint: SyncState | undefined,
  reconcileGmailMessageIds: readonly string[]
): SyncRequest {
  const { createdAt } = configuredAccount(accountId)
  const first = { accountId, folder, limit: INITIAL_SYNC_LIMIT }
  if (!checkpoint) return { ...first, ...markOldMailRead(folder, createdAt) }
  if (!isGmailCheckpoint(checkpoint)) return first
  const { gmailHistoryId } = checkpoint
  if (gmailHistoryId === undefined) return { ...first, gmailRelist: true }
  return { ...first, gmailHistoryId, ...(reconcileGmailMessageIds.length > 0 && { reconcileGmailMessageIds }) }
}

/** A new account starts without a backlog: what was unread before it was added counts as read. */
function markOldMailRead(folder: string, createdAt: number): Pick<SyncRequest, 'markReadBefore'> {
  return folder === INBOX && createdAt > 0 ? { markReadBefore: createdAt } : {}
}

/** Mail that a repaired checkpoint fetches again is no news, nor is older mail that comes late. */
function isNews(message: StoredMessage, { reset }: SyncResult, checkpoint: SyncState | undefined): boolean {
  if (reset || !checkpoint) return true
  const late = checkpoint.missing?.find(({ id }) => id === missingId(message))
  if (late) return late.isNews
  return isGmailCheckpoint(checkpoint) || message.uid > (checkpoint.repairThroughUid ?? 0)
}

/** A listing takes a while: what came meanwhile stands in the history after it. */
function isGmailCaughtUp({ gmailHasMoreChanges, gmailPageToken }: SyncResult): boolean {
  return !gmailHasMoreChanges && gmailPageToken === undefined
}

function isCaughtUp(result: SyncResult, checkpoint: SyncState | undefined): boolean {
  // What a server hands out only later isn't asked for at once.
  if (result.resumeInMs !== undefined) return true
  // Not by the mail that came: a pass may have got on only by passing some over.
  return result.highestUid <= (checkpoint && !result.reset ? checkpoint.highestUid : 0)
}
