import type { ImapFlow } from 'imapflow'
import { formatUids } from '../../../shared/uid-set.ts'
import { isRefusal } from './imap-errors.ts'
import { type ImapSession, withFolder, withRefreshedFolder } from './imap-session.ts'

/** Copies stand at the end of their folder, before what has been filed there since. */
const FILED_SINCE = 1000

/**
 * Those of the messages that an interrupted move has copied already. They will be deleted on this word, so a
 * Message-ID alone, which anyone can reuse, is not enough, and one copy stands for one message only.
 */
export async function alreadyCopied(
  session: ImapSession,
  folder: string,
  uids: readonly number[],
  destination: string
): Promise<number[]> {
  const { client, folders } = session
  const role = (await folders.refresh(client)).find(({ path }) => path === destination)?.specialUse
  // What such a view of other folders shows may be the originals themselves.
  if (role === 'all' || role === 'flagged') return []
  try {
    const originals = await withFolder(session, folder, () => describe(client, formatUids(uids), true))
    if (originals.length === 0) return []
    const newest = await withRefreshedFolder(session, destination, async ({ exists }) =>
      exists === 0 ? [] : describe(client, `${Math.max(1, exists - uids.length - FILED_SINCE)}:*`, false)
    )
    const copies = Map.groupBy(
      newest.filter(({ deleted }) => !deleted),
      ({ traits }) => traits
    )
    return originals.flatMap(({ uid, traits }) => (copies.get(traits)?.pop() ? [uid] : []))
  } catch (error) {
    // Better a message twice than a move that never ends.
    if (isRefusal(error)) return []
    throw error
  }
}

/** `traits` is what a copy has in common with its original (RFC 3501, 6.4.7). */
async function describe(client: ImapFlow, range: string, byUid: boolean) {
  const query = { uid: true, flags: true, envelope: true, size: true, internalDate: true }
  const messages = await client.fetchAll(range, query, { uid: byUid })
  // Among them may be news of a flag that another client has changed.
  return messages
    .filter(({ envelope }) => envelope !== undefined)
    .map(({ uid, flags, envelope, size, internalDate }) => ({
      uid,
      deleted: flags?.has('\\Deleted'),
      traits: JSON.stringify([envelope, size, internalDate])
    }))
}
