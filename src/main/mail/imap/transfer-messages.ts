import type { ImapFlow } from 'imapflow'
import { formatUids } from '../../../shared/uid-set.ts'
import { stillPresent } from './search-uids.ts'
import { storeFlags } from './store-flags.ts'

/** How often it starts over because others delete messages at the same time. */
const MAX_ATTEMPTS = 3

const DELETED = '\\Deleted'

type Uids = readonly number[]

/** How far a move by copying has come. It outlives the connection: an operation may start again on a new one. */
export interface Transfer {
  /** The server may have made copies that it never got to confirm. */
  begun: boolean
  /** These must not be filed a second time. */
  readonly copied: Set<number>
  /** Other messages that were marked as deleted, and are to be marked again. */
  readonly unmarked: Set<number>
}

/**
 * Moves messages of the open folder to another. False means that the server refused.
 *
 * A server that finds one of the messages just deleted by someone else moves none of them, and the client takes
 * that very refusal for success. So only what has left the folder counts as moved.
 *
 * A server that can't move has messages copied and then deleted.
 */
export async function transferMessages(
  client: ImapFlow,
  uids: Uids,
  destination: string,
  transfer: Transfer
): Promise<boolean> {
  try {
    return await moveAll(client, uids, destination, transfer)
  } finally {
    if (transfer.unmarked.size > 0) await storeFlags(client, [...transfer.unmarked], 'add', [DELETED])
  }
}

async function moveAll(client: ImapFlow, uids: Uids, destination: string, transfer: Transfer): Promise<boolean> {
  const canMove = client.capabilities.has('MOVE')
  let left = canMove ? uids : await stillPresent(client, uids)
  for (let attempt = 0; attempt < MAX_ATTEMPTS && left.length > 0; attempt++) {
    if (canMove) {
      const answer = await client.messageMove(formatUids(left), destination, { uid: true })
      if (!answer) return false
      if (answer.uidMap?.size === left.length) return true
    } else if (!(await copyAndDelete(client, left, destination, transfer))) return false
    left = await stillPresent(client, left)
  }
  return left.length === 0
}

/** Deletes only what is known to have been copied. */
async function copyAndDelete(client: ImapFlow, uids: Uids, destination: string, transfer: Transfer): Promise<boolean> {
  const { copied } = transfer
  const missing = uids.filter((uid) => !copied.has(uid))
  if (missing.length > 0) {
    transfer.begun = true
    const answer = await client.messageCopy(formatUids(missing), destination, { uid: true })
    if (!answer) return false
    // A copy that isn't itemised may have been refused if something has gone meanwhile.
    if (!answer.uidMap && (await stillPresent(client, missing)).length < missing.length) return true
    for (const uid of answer.uidMap?.keys() ?? missing) copied.add(uid)
  }
  return (await unmarkOthers(client, transfer)) && client.messageDelete(formatUids([...copied]), { uid: true })
}

/** Without UIDPLUS the server deletes all that is marked as deleted, also what another client may want back. */
async function unmarkOthers(client: ImapFlow, { copied, unmarked }: Transfer): Promise<boolean> {
  if (client.capabilities.has('UIDPLUS')) return true
  const marked = await client.search({ deleted: true }, { uid: true })
  if (!marked) return false
  const others = marked.filter((uid) => !copied.has(uid))
  for (const uid of others) unmarked.add(uid)
  return others.length === 0 || storeFlags(client, others, 'remove', [DELETED])
}
