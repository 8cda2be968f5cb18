/*
 * Changes labels in batches, one after the other. Duplicates are dropped and every id is checked
 * before the first request, so a malformed one stops the call while nothing has changed yet.
 */
import { type LabelChange, MAX_GMAIL_BATCH } from '../../../shared/gmail-labels.ts'
import { nativeId } from './api-schemas.ts'
import { checked, type GmailSession } from './gmail-session.ts'

/** Changes the labels of any number of messages. */
export async function changeLabels(
  session: GmailSession,
  messageIds: readonly string[],
  { addLabelIds = [], removeLabelIds = [] }: LabelChange
): Promise<void> {
  const ids = [...new Set(messageIds)].map((id) => checked(nativeId, id))
  for (let start = 0; start < ids.length; start += MAX_GMAIL_BATCH) {
    const body = { ids: ids.slice(start, start + MAX_GMAIL_BATCH), addLabelIds, removeLabelIds }
    await session.post('/messages/batchModify', { body })
  }
}
