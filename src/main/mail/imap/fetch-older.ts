import type { FetchOlderRequest, FetchOlderResult } from '../../../bridge/mail.ts'
import { newestUids } from '../../../shared/uid-set.ts'
import type { SyncLimits } from '../limits.ts'
import { downloadMessages } from './download-messages.ts'
import { fetchNamed } from './fetch-messages.ts'
import { FolderLine } from './folder-line.ts'
import { type ImapSession, withRefreshedFolder } from './imap-session.ts'
import { searchDownwards } from './search-uids.ts'
import { clampLimit } from './sync-folder.ts'

/** The page of messages just below the oldest one that was fetched so far. */
export function fetchOlder(
  session: ImapSession,
  request: FetchOlderRequest,
  limits: SyncLimits
): Promise<FetchOlderResult> {
  return withRefreshedFolder(session, request.folder, async (mailbox) => {
    const { accountId, folder, beforeUid } = request
    const { client } = session
    const uidValidity = Number(mailbox.uidValidity)
    const nothing = { accountId, folder, uidValidity, oldestUid: beforeUid, messages: [] }
    if (uidValidity !== request.uidValidity) return { ...nothing, exhausted: false, reset: true }

    const limit = clampLimit(request.limit)
    // One more than the page holds tells whether there is another.
    const { uids } = await searchDownwards(client, beforeUid - 1, limit + 1)
    const older = newestUids(uids, limit + 1, beforeUid - 1)
    const [lowest] = older
    if (lowest === undefined) return { ...nothing, exhausted: true, reset: false }

    const page = await fetchNamed(client, older.slice(-limit).reverse(), { size: true })
    const { messages, lastUid = beforeUid } = await downloadMessages(
      new FolderLine(session, folder, uidValidity),
      page,
      limits.byteBudget
    )
    return { accountId, folder, uidValidity, messages, oldestUid: lastUid, exhausted: lastUid <= lowest, reset: false }
  })
}
