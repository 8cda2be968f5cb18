import type { SyncResult } from '../../bridge/mail.ts'
import type { PelliwickDB } from './database.ts'
import { mergeGmailResult } from './merge-gmail-result.ts'
import { mergeImapResult } from './merge-imap-result.ts'
import type { SyncMergeOptions } from './merge-options.ts'
import type { StoredMessage } from './message-row.ts'

/**
 * Brings the cache in line with a folder's answer, in one transaction: all of it, or nothing. Answers the
 * messages that weren't cached before.
 */
export function applySyncResult(
  database: PelliwickDB,
  result: SyncResult,
  options: SyncMergeOptions = {}
): Promise<StoredMessage[]> {
  const { gmailHistoryId } = result
  return gmailHistoryId === undefined
    ? mergeImapResult(database, result, options)
    : mergeGmailResult(database, { ...result, gmailHistoryId }, options)
}
