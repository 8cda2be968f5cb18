import { MAX_REPLY_DRAFT_CHARS } from '../../../shared/ai-limits.ts'
import { emailKey } from '../../../shared/email-address.ts'
import type { MailAccount } from '../../../shared/mail-account.ts'
import { cutText } from '../../../shared/text.ts'
import { db } from '../../store/database.ts'
import type { ReplyCheck, ReplyContent, ReplyDraft } from '../../store/reply-draft.ts'
import { recordReplyDraftCreated } from '../dashboard-activity.ts'
import { announceReplyQueueChange } from './reply-changes.ts'
import { hasThreadableMessageId } from './reply-rules.ts'
import { loadReplySyncState, storeReplySyncState } from './reply-sync-state.ts'

const CHECK_RETENTION_MS = 60 * 24 * 3_600_000

/** Queues a reply, unless its mail has one already or has been dealt with. */
export async function addReplyDraft(content: ReplyContent): Promise<ReplyDraft | undefined> {
  const id = await replyDraftKey(content.account, content.messageId)
  const draft = { ...content, text: cutText(content.text, MAX_REPLY_DRAFT_CHARS), id, version: 0, edits: 1 }
  const added = await inReplyTransaction(async () => {
    if ((await db.replyDrafts.get(id)) || (await isHandled(id))) return false
    await putReplyDraft(draft, draft.createdAt)
    return true
  })
  if (!added) return undefined
  announceReplyQueueChange()
  await recordReplyDraftCreated({ id, accountEmail: draft.account, at: draft.createdAt }).catch(() => {})
  return draft
}

/** Runs in the caller's transaction and tells nobody. */
export async function putReplyDraft(draft: ReplyDraft, now: number): Promise<void> {
  await db.replyDrafts.put(draft)
  await db.replyChecks.put({ id: draft.id, decision: draft.need, checkedAt: now })
}

/** What the user has typed. */
export function editReplyDraft(id: string, text: string, now = Date.now()): Promise<void> {
  return changeDraft(id, ({ pulled: _, ...draft }) =>
    draft.text === text ? undefined : { ...draft, text, updatedAt: now }
  )
}

/** What the AI has written anew: the draft no longer counts as edited. */
export function rewriteReplyDraftText(id: string, text: string, reason: string, now = Date.now()): Promise<void> {
  return changeDraft(id, (draft) => ({
    ...draft,
    text,
    reason: reason || draft.reason,
    createdAt: now,
    updatedAt: now
  }))
}

/** Takes a reply that was sent, or is no longer wanted, out of the queue for good, on all the user's devices. */
export async function removeReplyDraft(id: string, now = Date.now()): Promise<void> {
  await inReplyTransaction(async () => {
    await markHandled(id, now)
    await queueRemoval(id)
  })
  announceReplyQueueChange()
}

/** The same, unless the account turns out to have words for it that were typed on another device. */
export async function removeUntypedReply(id: string): Promise<void> {
  await inReplyTransaction(async () => {
    await db.replyDrafts.delete(id)
    await queueRemoval(id)
  })
  announceReplyQueueChange()
}

/** The mail may have come to several of the user's mailboxes: its one reply waits in any of them. */
export async function waitingReplyTo(
  messageId: string,
  accounts: readonly Pick<MailAccount, 'email'>[]
): Promise<ReplyDraft | undefined> {
  if (!hasThreadableMessageId(messageId)) return undefined
  const ids = await Promise.all(accounts.map(({ email }) => replyDraftKey(email, messageId)))
  return (await db.replyDrafts.bulkGet(ids)).find((draft) => draft !== undefined)
}

/** "handled" is the last word on a mail: it may have come while the AI was still making up its mind. */
export async function recordReplyCheck(id: string, decision: ReplyCheck['decision'], now = Date.now()): Promise<void> {
  await db.transaction('rw', db.replyChecks, async () => {
    if (!(await isHandled(id))) await db.replyChecks.put({ id, decision, checkedAt: now })
  })
}

export async function isHandled(id: string): Promise<boolean> {
  return (await db.replyChecks.get(id))?.decision === 'handled'
}

/** Runs in the caller's transaction and tells nobody. */
export async function markHandled(id: string, now: number): Promise<void> {
  await db.replyDrafts.delete(id)
  await db.replyChecks.put({ id, decision: 'handled', checkedAt: now })
}

export async function forgetOldReplyChecks(now = Date.now()): Promise<void> {
  await db.replyChecks
    .where('checkedAt')
    .below(now - CHECK_RETENTION_MS)
    .delete()
}

/** One transaction over the drafts, the decisions, the settings and the state of their sync. */
export function inReplyTransaction<Result>(work: () => Promise<Result>): Promise<Result> {
  return db.transaction('rw', db.replyDrafts, db.replyChecks, db.prefs, work)
}

/** Names the reply to one mail in one mailbox, the same on each of the user's devices. */
export async function replyDraftKey(account: string, messageId: string): Promise<string> {
  const name = new TextEncoder().encode(`${emailKey(account)}\n${messageId.trim()}`)
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', name))
  return btoa(String.fromCharCode(...digest))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')
}

/** Runs in the caller's transaction. */
async function queueRemoval(id: string): Promise<void> {
  const state = await loadReplySyncState()
  if (state && !state.removals.includes(id)) await storeReplySyncState({ ...state, removals: [...state.removals, id] })
}

async function changeDraft(id: string, change: (draft: ReplyDraft) => ReplyDraft | undefined): Promise<void> {
  const written = await db.transaction('rw', db.replyDrafts, async () => {
    const stored = await db.replyDrafts.get(id)
    const draft = stored && change(stored)
    if (!draft) return false
    await db.replyDrafts.put({ ...draft, text: cutText(draft.text, MAX_REPLY_DRAFT_CHARS), edits: draft.edits + 1 })
    return true
  })
  if (written) announceReplyQueueChange()
}
