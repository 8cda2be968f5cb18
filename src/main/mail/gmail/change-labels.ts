import { nativeId } from './api-schemas.ts'
import { checked, type GmailSession } from './gmail-session.ts'

const MAX_IDS_PER_REQUEST = 1000

export interface LabelChange {
  readonly addLabelIds?: readonly string[]
  readonly removeLabelIds?: readonly string[]
}

/** Changes the labels of any number of messages. */
export async function changeLabels(
  session: GmailSession,
  messageIds: readonly string[],
  { addLabelIds = [], removeLabelIds = [] }: LabelChange
): Promise<void> {
  const ids = [...new Set(messageIds)].map((id) => checked(nativeId, id))
  for (let start = 0; start < ids.length; start += MAX_IDS_PER_REQUEST) {
    const body = { ids: ids.slice(start, start + MAX_IDS_PER_REQUEST), addLabelIds, removeLabelIds }
    await session.post('/messages/batchModify', { body })
  }
}
