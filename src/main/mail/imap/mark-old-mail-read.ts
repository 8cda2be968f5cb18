/*
 * Marks the unread messages of the folder that is open on the client as read if they arrived
 * before a given time. A failure in between leaves the earlier chunks marked, and the next run
 * finds only what is still unread.
 */
import type { ImapFlow } from 'imapflow'
import { formatUids } from '../../../shared/uid-set.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { fetchMessages } from './fetch-messages.ts'
import { storeFlags } from './store-flags.ts'

const CHUNK_SIZE = 500

/** A new account starts without a pile of unread mail: what came before it counts as read. */
export async function markOldMailRead(client: ImapFlow, before: number): Promise<void> {
  const unread = await client.search({ seen: false }, { uid: true })
  // A failed search gives no list; an empty list is fine and skips the loop.
  if (!unread) throw new UserFacingError('Could not check existing unread mail. Refresh to try again.')
  // 1,200 unread messages are handled as 500, 500 and 200.
  for (let start = 0; start < unread.length; start += CHUNK_SIZE) {
    const range = formatUids(unread.slice(start, start + CHUNK_SIZE))
    const items = await fetchMessages(client, range, { internalDate: true })
    // A message without a date stays unread, and so does one that arrived exactly at `before`.
    const old = items.filter(({ internalDate }) => internalDate && new Date(internalDate).getTime() < before)
    if (old.length === 0) continue
    const uids = old.map(({ uid }) => uid)
    if (!(await storeFlags(client, uids, 'add', ['\\Seen']))) {
      throw new UserFacingError('Could not mark existing mail as read. Refresh to try again.')
    }
  }
}
