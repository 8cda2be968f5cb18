import type { MailMessage } from '../../shared/mail-message.ts'
import type { PelliwickDB } from './database.ts'
import { mergeMessage } from './merge-message.ts'
import type { StoredMessage } from './message-row.ts'
import { putMessages } from './messages.ts'

/** Stores what a sync has fetched, each message over its cached row. Answers those that had none. */
export async function storeFetched(
  database: PelliwickDB,
  fetched: readonly MailMessage[],
  hasPendingFlags: (id: string) => boolean
): Promise<StoredMessage[]> {
  const cached = await database.messages.bulkGet(fetched.map(({ id }) => id))
  const merged = fetched.map((message, index) => {
    const row = cached[index]
    const fresh = mergeMessage(message, row)
    return row && hasPendingFlags(row.id) ? { ...fresh, flags: row.flags } : fresh
  })
  await putMessages(database, merged)
  return merged.filter((_, index) => !cached[index])
}
