import type { ImapFlow } from 'imapflow'
import { formatUids, holdsUid, newestUids, parseUidSet, type UidSet, uniteUids } from '../../../shared/uid-set.ts'
import { UserFacingError } from '../../../shared/user-facing-error.ts'
import { assertConnected } from './imap-errors.ts'

const FIRST_WINDOW = 256

/**
 * The UIDs of a range that exist. Servers that can are asked for the compact form: for a full folder that
 * is one short line in place of all its numbers.
 */
export async function searchUids(client: ImapFlow, range: string): Promise<UidSet> {
  const found = await client.search({ uid: range }, { uid: true, returnOptions: ['COUNT', 'ALL'] })
  if (found && !Array.isArray(found) && found.count !== undefined) return parseUidSet(found.all ?? '')
  // Some servers promise the compact form and then answer in the plain one, which looks like no answer.
  const plain = found && (await client.search({ uid: range }, { uid: true }))
  if (!plain) {
    assertConnected(client)
    throw new UserFacingError('Could not verify the messages in this folder. Refresh to try again.')
  }
  return parseUidSet(plain.join(','))
}

/** Those of the messages that are still in the folder. */
export async function stillPresent(client: ImapFlow, uids: readonly number[]): Promise<readonly number[]> {
  // Before that, servers still list what others have deleted.
  await client.noop()
  assertConnected(client)
  const found = await searchUids(client, formatUids(uids))
  return uids.filter((uid) => holdsUid(found, uid))
}

export interface KnownUids {
  readonly uids: UidSet
  /** From here on upwards `uids` is complete. */
  readonly from: number
}

/**
 * Looks below a UID until `enough` messages are found, in windows that double, so that a page of mail
 * doesn't cost a list of the whole folder. `end` is where the first window ends, when not at the UID itself.
 */
export async function searchDownwards(
  client: ImapFlow,
  top: number,
  enough: number,
  end: number | '*' = top
): Promise<KnownUids> {
  let known: KnownUids = { uids: [], from: top + 1 }
  for (let size = FIRST_WINDOW; known.from > 1 && newestUids(known.uids, enough, top).length < enough; size *= 2) {
    const from = Math.max(1, known.from - size)
    const window = await searchUids(client, `${from}:${known.from > top ? end : known.from - 1}`)
    // A range up to "*" always holds the last message, even one below the range.
    known = { uids: uniteUids([...window, ...known.uids]), from }
  }
  return known
}
