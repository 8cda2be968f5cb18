import type { PelliwickDB } from './database.ts'
import type { MessageRow } from './message-row.ts'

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
