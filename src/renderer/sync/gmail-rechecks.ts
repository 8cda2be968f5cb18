import { makeGmailMailId } from '../../shared/mail-ids.ts'
import { db } from '../store/database.ts'
import { nextGmailFlagPage } from '../store/flag-pages.ts'
import type { GmailCheckpoint } from '../store/sync-state.ts'
import { hasPendingFlags } from './flag-revisions.ts'
import { currentMoveRevision, movedSince } from './move-revisions.ts'

/** Each costs ten times what a look at the history does, and new mail waits for them. */
const RECHECKS_PER_SYNC = 20
const SAMPLE_SIZE = 20
const SAMPLE_INTERVAL_MS = 3_600_000

export interface GmailRechecks {
  readonly ids: readonly string[]
  /** The last of the sample, where one is among them. */
  readonly gmailFlagScanId?: string
}

/**
 * The messages whose labels a sync reads again. The history tells every change, so these are only those whose change
 * was passed over, and now and then a sample of the others.
 */
export async function gmailRechecks(checkpoint: GmailCheckpoint, now: number): Promise<GmailRechecks> {
  const { accountId, folder, gmailRecheckIds = [], gmailFlagScanId: after, gmailScannedAt = 0 } = checkpoint
  const settled = gmailRecheckIds.filter((gmailMessageId) => {
    const id = makeGmailMailId(accountId, folder, gmailMessageId)
    // The answer would be passed over again.
    return !hasPendingFlags(id) && !movedSince(id, currentMoveRevision())
  })
  const rows = await db.messages.bulkGet(settled.map((id) => makeGmailMailId(accountId, folder, id)))
  const missed = settled.filter((_, index) => rows[index]).slice(0, RECHECKS_PER_SYNC)
  const due = Math.abs(now - gmailScannedAt) >= SAMPLE_INTERVAL_MS
  const sample = due ? await nextGmailFlagPage(db, accountId, folder, after, SAMPLE_SIZE) : []
  const gmailFlagScanId = sample.at(-1)
  return { ids: [...new Set([...missed, ...sample])], ...(gmailFlagScanId !== undefined && { gmailFlagScanId }) }
}
