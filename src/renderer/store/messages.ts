import { Dexie } from 'dexie'
import type { PelliwickDB } from './database.ts'
import { deleteKeys } from './delete-keys.ts'
import { INBOX } from './mail-identity.ts'
import { joinBody, type MessageBody, type StoredMessage, toBody, toRow } from './message-row.ts'
import { type KnownMail, knownMail, passOn } from './next-copy.ts'
import { readKeys } from './read-keys.ts'
import { referencedMailIds } from './remap-references.ts'
import { slicesOf } from './slices.ts'

/** Stores messages, each in place of an earlier copy. A message's row and body always change together. */
export async function putMessages(database: PelliwickDB, messages: readonly StoredMessage[]): Promise<void> {
  if (messages.length === 0) return
  await database.transaction('rw', database.messages, database.bodies, async () => {
    await database.messages.bulkPut(messages.map(toRow))
    await database.bodies.bulkPut(messages.map(toBody))
  })
}

export async function deleteMessages(database: PelliwickDB, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return
  await database.transaction('rw', database.messages, database.bodies, async () => {
    await deleteKeys(database.messages, ids)
    await deleteKeys(database.bodies, ids)
  })
}

/**
 * For messages that have left their folder on the server. What is known of them goes to their next copies. Runs in
 * the caller's transaction, over `copyTables`.
 */
export async function deleteWithInsights(database: PelliwickDB, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return
  const referenced = await referencedMailIds(database)
  const known: KnownMail[] = []
  const leaving = new Set(ids)
  // A whole folder may leave, of which little is known: its rows aren't kept in memory.
  for (const slice of slicesOf(ids.toSorted())) {
    const rows = await readKeys(database.messages, slice)
    const own = rows.filter(({ id }) => leaving.has(id))
    known.push(...(await knownMail(database, own, referenced)))
  }
  await deleteMessages(database, ids)
  await deleteKeys(database.insights, ids)
  await passOn(database, known)
}

/** Stores a body that was fetched later, unless its row has gone meanwhile. */
export async function replaceBody(database: PelliwickDB, id: string, body: Omit<MessageBody, 'id'>): Promise<void> {
  await database.transaction('rw', database.messages, database.bodies, async () => {
    if ((await database.messages.where('id').equals(id).count()) === 0) return
    await database.bodies.put(toBody({ id, ...body }))
  })
}

export async function getFullMessage(database: PelliwickDB, id: string): Promise<StoredMessage | undefined> {
  const [row, body] = await Promise.all([database.messages.get(id), database.bodies.get(id)])
  return row && joinBody(row, body)
}

/**
 * The account's copy of a message, or that of an account to which the message was forwarded. The one in the inbox if
 * there are several.
 */
export async function findByMessageId(
  database: PelliwickDB,
  accountId: string,
  messageId: string
): Promise<StoredMessage | undefined> {
  if (messageId === '') return undefined
  const all = await database.messages.where('messageId').equals(messageId).toArray()
  const own = all.filter((row) => row.accountId === accountId)
  const copies = own.length > 0 ? own : all
  const copy = copies.find(({ folder }) => folder === INBOX) ?? copies[0]
  return copy && joinBody(copy, await database.bodies.get(copy.id))
}

/** The newest rows of an account's inbox, the newest first; to be read whole or as ids. */
export function newestInInbox({ messages }: PelliwickDB, accountId: string, count: number) {
  return messages
    .where('[accountId+folder+date]')
    .between([accountId, INBOX, Dexie.minKey], [accountId, INBOX, Dexie.maxKey])
    .reverse()
    .limit(count)
}
