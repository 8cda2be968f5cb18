import type { ImapFlow } from 'imapflow'
import { formatUids } from '../../../shared/uid-set.ts'
import { assertConnected } from './imap-errors.ts'

/**
 * Adds flags to messages of the open folder or takes them off. Flags that the folder can't keep are left out;
 * false means that the server refused the others.
 */
export async function storeFlags(
  client: ImapFlow,
  uids: readonly number[],
  operation: 'add' | 'remove',
  flags: readonly string[]
): Promise<boolean> {
  const lasting = flags.filter((flag) => keepsFlag(client, flag))
  if (lasting.length === 0) return true
  const range = formatUids(uids)
  const stored =
    operation === 'add'
      ? await client.messageFlagsAdd(range, lasting, { uid: true })
      : await client.messageFlagsRemove(range, lasting, { uid: true })
  if (!stored) assertConnected(client)
  return stored
}

/** A folder that doesn't say what it keeps is taken to keep everything. */
function keepsFlag({ mailbox }: ImapFlow, flag: string): boolean {
  const lasting = mailbox ? mailbox.permanentFlags : undefined
  return !lasting || lasting.has('\\*') || lasting.has(flag)
}
