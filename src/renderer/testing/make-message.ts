/*
 * Builds a complete stored message from a few fields, deriving its ids, subject and date from the
 * UID so that messages with different UIDs differ and sort by age.
 */
import { makeMailId } from '../../shared/mail-ids.ts'
import { deriveThreadId } from '../../shared/thread-id.ts'
import type { StoredMessage } from '../store/message-row.ts'

/** A message for a test that cares about a few of its fields. Ids follow from account, folder and UID. */
export function makeMessage(fields: Partial<StoredMessage> = {}): StoredMessage {
  // These defaults feed the derived values. The given fields are spread last and win, even where
  // one is explicitly undefined, so leave a field out to get its default.
  const { accountId = 'account', folder = 'INBOX', uidValidity = 1, uid = 1 } = fields
  const { messageId = `<${uid}@example.org>`, references = [] } = fields
  return {
    id: makeMailId(accountId, folder, uidValidity, uid),
    accountId,
    folder,
    uid,
    uidValidity,
    messageId,
    threadId: deriveThreadId({ ...fields, messageId, references }),
    references,
    subject: `Message ${uid}`,
    from: { name: 'Ann Lee', email: 'ann@example.org' },
    to: [{ email: 'me@example.org' }],
    cc: [],
    replyTo: [],
    date: Date.UTC(2026, 0, 1) + uid * 60_000,
    snippet: 'Hello',
    flags: { seen: false, flagged: false, answered: false },
    category: 'important',
    labels: [],
    attachments: [],
    hasListUnsubscribe: false,
    ...fields
  }
}
