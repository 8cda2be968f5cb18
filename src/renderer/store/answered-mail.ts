import type { PelliwickDB } from './database.ts'
import type { MessageRow } from './message-row.ts'

/**
 * The mail that a reply answers. It may have been archived while the reply was on its way: then a move still
 * holds it, or it has come back in another folder under another id.
 */
export async function findAnsweredMail(
  { messages, heldMoves }: PelliwickDB,
  mailId: string | undefined,
  messageId: string | undefined
): Promise<MessageRow | undefined> {
  if (mailId !== undefined) {
    const row = (await messages.get(mailId)) ?? (await heldMoves.filter(({ id }) => id === mailId).first())?.row
    if (row) return row
  }
  const copies = messageId ? await messages.where('messageId').equals(messageId).toArray() : []
  // A mail's id begins with its account's.
  return copies.find(({ accountId }) => mailId?.startsWith(`${accountId}:`)) ?? copies[0]
}
