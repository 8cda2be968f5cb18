import type { ImapFlow } from 'imapflow'
import { assertConnected } from './imap-errors.ts'
import { searchUids } from './search-uids.ts'
import { formatUids, holdsUid } from './uid-set.ts'

/** How often it starts over because others delete messages at the same time. */
const MAX_ATTEMPTS = 3

type Uids = readonly number[]

/**
 * Moves messages of the open folder to another. False means that the server refused.
 *
 * A server that finds one of the messages just deleted by someone else moves none of them, and the client takes
 * that very refusal for success. So only what has left the folder counts as moved.
 *
 * A server that can't move has messages copied and then deleted. `copied` remembers the first half, so that an
 * operation that starts again on a new connection doesn't file a second copy.
 */
export async function transferMessages(
  client: ImapFlow,
  uids: Uids,
  destination: string,
  copied: Set<number>
): Promise<boolean> {
  const canMove = client.capabilities.has('MOVE')
  let left = canMove ? uids : await present(client, uids)
  for (let attempt = 0; attempt < MAX_ATTEMPTS && left.length > 0; attempt++) {
    if (canMove) {
      const answer = await client.messageMove(formatUids(left), destination, { uid: true })
      if (!answer) return false
      if (answer.uidMap?.size === left.length) return true
    } else if (!(await copyAndDelete(client, left, destination, copied))) return false
    left = await present(client, left)
  }
  return left.length === 0
}

/** Deletes only what is known to have been copied. */
async function copyAndDelete(client: ImapFlow, uids: Uids, destination: string, copied: Set<number>): Promise<boolean> {
  const missing = uids.filter((uid) => !copied.has(uid))
  if (missing.length > 0) {
    const answer = await client.messageCopy(formatUids(missing), destination, { uid: true })
    if (!answer) return false
    // A copy that isn't itemised may have been refused if something has gone meanwhile.
    if (!answer.uidMap && (await present(client, missing)).length < missing.length) return true
    for (const uid of answer.uidMap?.keys() ?? missing) copied.add(uid)
  }
  return client.messageDelete(formatUids([...copied]), { uid: true })
}

/** Those of the messages that are still in the folder. */
async function present(client: ImapFlow, uids: Uids): Promise<Uids> {
  // Before that, servers still list what others have deleted.
  await client.noop()
  assertConnected(client)
  const found = await searchUids(client, formatUids(uids))
  return uids.filter((uid) => holdsUid(found, uid))
}
