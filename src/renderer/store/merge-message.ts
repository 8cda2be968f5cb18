import { categorizeMail } from './categorize-mail.ts'
import type { MessageRow, StoredMessage } from './message-row.ts'

/** A message as the server has it now, with what only this computer knows of its cached copy. */
export function mergeMessage(fetched: StoredMessage, cached: MessageRow | undefined): StoredMessage {
  if (!cached) return fetched
  const receivedAt = fetched.receivedAt ?? cached.receivedAt
  const { discoveredLabels, snoozeUntil, pinnedAt } = cached
  const { calendar } = fetched
  return {
    ...fetched,
    ...(receivedAt !== undefined && { receivedAt }),
    labels: cached.labels.length > 0 ? cached.labels : fetched.labels,
    ...(discoveredLabels && { discoveredLabels }),
    ...(snoozeUntil !== undefined && { snoozeUntil }),
    ...(pinnedAt !== undefined && { pinnedAt }),
    category: categorizeMail(fetched, cached.category),
    // The user's answer to an invitation survives.
    ...(calendar && cached.calendar && { calendar: { ...calendar, status: cached.calendar.status } }),
    // The Gmail API knows no "answered".
    ...(fetched.gmailMessageId !== undefined && { flags: { ...fetched.flags, answered: cached.flags.answered } })
  }
}
