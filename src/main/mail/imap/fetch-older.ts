/*
 * Pages down through a folder by UID. One search covers two pages: the first is sized and
 * downloaded within the byte budget, the second is left to the read-ahead, whose messages a later
 * call takes up as already parsed. The last UID dealt with becomes the mark below which the next
 * request starts.
 */
import type { FetchOlderRequest, FetchOlderResult } from '../../../bridge/mail.ts'
import type { MailMessage } from '../../../shared/mail-message.ts'
import { newestUids } from '../../../shared/uid-set.ts'
import type { SyncLimits } from '../limits.ts'
import { toMailFlags } from '../message/flags.ts'
import { downloadMessages } from './download-messages.ts'
import type { ListedMessage } from './fetch-messages.ts'
import { fetchSizes } from './fetch-sizes.ts'
import { FolderLine } from './folder-line.ts'
import { type ImapSession, withRefreshedFolder } from './imap-session.ts'
import { readAhead, takeReadAhead } from './read-ahead.ts'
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
    // UIDs mean nothing under another numbering, so beforeUid can't be used to go on.
    if (uidValidity !== request.uidValidity) return { ...nothing, exhausted: false, reset: true }

    const limit = clampLimit(request.limit)
    // This page and the next.
    const { uids } = await searchDownwards(client, beforeUid - 1, 2 * limit)
    const older = newestUids(uids, 2 * limit, beforeUid - 1).reverse()
    const lowest = older.at(-1)
    if (lowest === undefined) return { ...nothing, exhausted: true, reset: false }

    const line = new FolderLine(session, folder, uidValidity)
    const page = await fetchSizes(line, older.slice(0, limit), { flags: true })
    const {
      messages,
      missed,
      lastUid = beforeUid
    } = await downloadMessages(line, page, limits.byteBudget, {
      parsed: takeReadAhead(line),
      givesWay: request.idle === true,
      onDownloaded: () => readAhead(line, request.idle ? [] : older.slice(limit))
    })
    return {
      ...nothing,
      messages: withListedFlags(messages, page),
      missed,
      oldestUid: lastUid,
      exhausted: lastUid <= lowest,
      reset: false
    }
  })
}

/** What was read ahead has the flags of that time. */
function withListedFlags(messages: readonly MailMessage[], listed: readonly ListedMessage[]): MailMessage[] {
  const flags = new Map(listed.map(({ uid, flags }) => [uid, flags]))
  return messages.map((message) => {
    const current = flags.get(message.uid)
    // A message listed without flags keeps those it was downloaded with.
    return current ? { ...message, flags: toMailFlags([...current]) } : message
  })
}
