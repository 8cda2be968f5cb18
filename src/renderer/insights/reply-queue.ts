import { emailKey } from '../../shared/email-address.ts'
import { db } from '../store/database.ts'
import { hasThreadableMessageId } from './reply-rules.ts'

/** Takes a reply that was sent, or is no longer wanted, out of the queue for good. */
export async function removeReplyDraft(id: string): Promise<void> {
  await db.transaction('rw', db.replyDrafts, db.replyChecks, async () => {
    await db.replyDrafts.delete(id)
    await db.replyChecks.put({ id, decision: 'handled', checkedAt: Date.now() })
  })
}

/** The same for whatever reply waits for a mail that has been answered by hand. */
export async function removeReplyDraftFor(account: string, messageId: string): Promise<void> {
  if (!hasThreadableMessageId(messageId)) return
  const id = await replyDraftKey(account, messageId)
  if (await db.replyDrafts.get(id)) await removeReplyDraft(id)
}

/** Names the reply to one mail in one mailbox, the same on each of the user's devices. */
async function replyDraftKey(account: string, messageId: string): Promise<string> {
  const name = new TextEncoder().encode(`${emailKey(account)}\n${messageId.trim()}`)
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', name))
  return btoa(String.fromCharCode(...digest))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')
}
