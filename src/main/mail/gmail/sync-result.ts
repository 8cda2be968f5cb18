/*
 * Builds the answer of a Gmail sync from a finished download and the cursor that the next sync
 * goes on from; `listAnew` lays its own `reset` over it.
 */
import type { SyncResult } from '../../../bridge/mail.ts'
import { encodeCursor, type HistoryCursor } from './cursors.ts'
import type { Downloaded } from './download-messages.ts'

/** What a listing and a step through the history both answer. */
export function syncResult(
  next: HistoryCursor,
  downloaded: Downloaded,
  deletedIds: readonly string[] = []
): SyncResult {
  // The place in the mailbox travels inside `gmailHistoryId`, so the UID fields stay zero or
  // empty.
  return {
    accountId: next.accountId,
    folder: next.folder,
    uidValidity: 0,
    highestUid: 0,
    reset: false,
    messages: downloaded.messages,
    missed: downloaded.missed,
    flagUpdates: [],
    vanishedUids: [],
    gmailHistoryId: encodeCursor('history', next),
    gmailLabelUpdates: downloaded.labelUpdates,
    gmailDeletedMessageIds: [...new Set([...deletedIds, ...downloaded.deletedIds])]
  }
}
