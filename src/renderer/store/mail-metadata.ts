import type { PelliwickDB } from './database.ts'
import type { MessageBody, MessageRow } from './message-row.ts'
import { deleteMessages } from './messages.ts'

/** Keeps what a later copy of these messages inherits: labels, snooze, pin, summary, and who points at them. */
export async function rememberMetadata(database: PelliwickDB, rows: readonly MessageRow[]): Promise<void> {
  if (rows.length === 0) return
  const insights = await database.insights.bulkGet(rows.map(({ id }) => id))
  await database.mailMetadata.bulkPut(
    rows.map((row, index) => {
      const insight = insights[index]
      return {
        id: row.id,
        accountId: row.accountId,
        messageId: row.messageId,
        ...(row.gmailMessageId !== undefined && { gmailMessageId: row.gmailMessageId }),
        row,
        ...(insight && { insight })
      }
    })
  )
}

/**
 * Takes messages out of the cache for a move. Answers the body of each that was there, so that they can be put
 * back. Their summaries stay: the message may come back under the same id.
 */
export async function detachMessages(
  database: PelliwickDB,
  ids: readonly string[]
): Promise<ReadonlyMap<string, MessageBody | undefined>> {
  const { messages, bodies: bodyTable, insights, mailMetadata } = database
  return database.transaction('rw', messages, bodyTable, insights, mailMetadata, async () => {
    const rows = await messages.bulkGet([...ids])
    const bodies = await bodyTable.bulkGet([...ids])
    const present = rows.filter((row) => row !== undefined)
    await rememberMetadata(
      database,
      present.filter(({ gmailMessageId }) => gmailMessageId !== undefined)
    )
    await deleteMessages(database, ids)
    return new Map(ids.flatMap((id, index) => (rows[index] ? [[id, bodies[index]] as const] : [])))
  })
}
