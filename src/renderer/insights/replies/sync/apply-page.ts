import type { SyncItem, SyncPage } from '../../../../bridge/sync.ts'
import { type AccountSyncState, offerAgain, outranks, syncStateFor } from '../../../../shared/account-sync.ts'
import { db } from '../../../store/database.ts'
import { isEdited, type ReplyContent, type ReplyDraft } from '../../../store/reply-draft.ts'
import { inReplyTransaction, isHandled, markHandled, putReplyDraft } from '../reply-queue.ts'
import { readReplyDraftSettings, storeReplySettings } from '../reply-settings.ts'
import { loadReplySyncState, storeReplySyncState } from '../reply-sync-state.ts'
import { decodeReplyDraft, REPLY_SETTINGS_SYNC_KEY } from './codec.ts'

/** Starts over with another account: it gets all the drafts, but the settings that it holds win. */
export function adopt(account: string): Promise<void> {
  return inReplyTransaction(async () => {
    await forgetDraftVersions()
    await storeReplySettings(({ settings }) => ({ settings, version: 0, edits: 0 }))
    await storeReplySyncState({ account, cursor: 0, removals: [] })
  })
}

export async function currentState(account: string): Promise<AccountSyncState> {
  return syncStateFor(account, await loadReplySyncState())
}

/** Merges what the user's other devices have done. */
export function applyPage(account: string, { items, cursor, reset }: SyncPage, now: number): Promise<void> {
  return inReplyTransaction(async () => {
    if (reset) {
      await forgetDraftVersions()
      await storeReplySettings(offerAgain)
    }
    const removals = new Set((await currentState(account)).removals)
    for (const item of items) {
      if (item.key === REPLY_SETTINGS_SYNC_KEY) await applySettings(item, now)
      else await applyDraft(item, removals, now)
    }
    await storeReplySyncState({ account, cursor, removals: [...removals] })
  })
}

/** A deletion wins, whichever side it comes from: the reply may have been sent. */
async function applyDraft(item: SyncItem, removals: Set<string>, now: number): Promise<void> {
  const { key, version } = item
  if (item.deleted) {
    removals.delete(key)
    return markHandled(key, now)
  }
  const content = decodeReplyDraft(item.data)
  if (removals.has(key)) {
    // Whoever removed it here had never seen these words.
    if (!content || !isEdited(content) || (await isHandled(key))) return
    removals.delete(key)
  }
  const local = await db.replyDrafts.get(key)
  if (local && outranks(local, item) && !yieldsToTyping(local, content)) return
  if (!local && (await isHandled(key))) {
    removals.add(key)
    return
  }
  if (local && content && isTypedOver(local, content)) {
    await db.replyDrafts.put({ ...local, version, edits: local.edits + 1 })
    return
  }
  if (content) await putReplyDraft({ ...content, id: key, version, edits: 0, pulled: true }, now)
}

/** Both devices have had a reply drafted, and the user has worked on the other's before this one's could be synced. */
function yieldsToTyping(local: ReplyDraft, pulled: ReplyContent | undefined): boolean {
  return local.version === 0 && !isEdited(local) && pulled !== undefined && isEdited(pulled)
}

/** The other device had pulled before the typed text reached the account, and then pushed what its AI had written. */
function isTypedOver(local: ReplyDraft, pulled: ReplyContent): boolean {
  return isEdited(local) && !isEdited(pulled) && pulled.createdAt < local.updatedAt
}

async function applySettings(item: SyncItem, now: number): Promise<void> {
  if (item.deleted) return
  const pulled = { settings: readReplyDraftSettings(item.data), version: item.version, edits: 0 }
  await storeReplySettings((local) => (outranks(local, item) ? local : pulled), now)
}

async function forgetDraftVersions(): Promise<void> {
  const drafts = await db.replyDrafts.toArray()
  await db.replyDrafts.bulkPut(drafts.map(offerAgain))
}
