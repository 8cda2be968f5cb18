import { ALL_MAIL, gmailFolderContains } from '../../shared/gmail-labels.ts'
import { makeGmailMailId } from '../../shared/mail-ids.ts'
import type { PelliwickDB } from './database.ts'
import { labelsOf } from './gmail-row-labels.ts'
import { joinBody, type MessageRow } from './message-row.ts'
import { putMessages } from './messages.ts'
import { slicesOf } from './slices.ts'

/**
 * For Gmail rows that leave their folder, with the labels that their messages have now. All Mail has these messages,
 * too, but is fetched last: until then, whatever was archived would be found nowhere. So each stays as a row of that.
 * Runs in the caller's transaction, before the bodies are deleted.
 */
export async function keepInAllMail(database: PelliwickDB, rows: readonly MessageRow[]): Promise<void> {
  const staying = rows.flatMap((row) =>
    row.gmailMessageId !== undefined && gmailFolderContains(ALL_MAIL, labelsOf(row))
      ? [{ row, id: makeGmailMailId(row.accountId, ALL_MAIL, row.gmailMessageId) }]
      : []
  )
  for (const slice of slicesOf(staying)) {
    const cached = await database.messages.bulkGet(slice.map(({ id }) => id))
    const lacking = slice.filter((_, index) => !cached[index])
    const bodies = await database.bodies.bulkGet(lacking.map(({ row }) => row.id))
    await putMessages(
      database,
      lacking.map(({ row: { snoozeUntil: _ended, ...row }, id }, index) => ({
        ...joinBody(row, bodies[index]),
        id,
        folder: ALL_MAIL
      }))
    )
  }
}
