/*
 * Works out what this device still has to tell the account, and records what the account has
 * accepted. `pendingChanges` only reads; its caller pushes the batch, remembers the keys and hands
 * batch and acknowledgements to `applyAcks`, which settles them in one transaction. The edit
 * counts taken with the batch link the two steps, since a draft can change while the push is under
 * way.
 */
import type { SyncAck, SyncChange } from '../../../../bridge/sync.ts'
import { confirmed, isUnsent, type SyncedRecord } from '../../../../shared/account-sync.ts'
import { MAX_ACCOUNT_SYNC_CHANGES, MAX_ACCOUNT_SYNC_ITEM_CHARS } from '../../../../shared/ai-limits.ts'
import { db } from '../../../store/database.ts'
import { inReplyTransaction, markHandled } from '../reply-queue.ts'
import { hasDefaultReplySettings, loadReplySettings, storeReplySettings } from '../reply-settings.ts'
import { storeReplySyncState } from '../reply-sync-state.ts'
import { currentState } from './apply-page.ts'
import { encodeReplyDraft, REPLY_SETTINGS_SYNC_KEY } from './codec.ts'

const MAX_PUSH_CHARS = 500_000

export interface PendingChange {
  readonly change: SyncChange
  /** How many edits it holds. Another count at the acknowledgement means that the user has gone on typing. */
  readonly edits?: number
}

/** The next push: deletions, then the settings, then drafts. None has one of the keys that are `pushed`. */
export async function pendingChanges(account: string, pushed: ReadonlySet<string>): Promise<readonly PendingChange[]> {
  const { removals } = await currentState(account)
  const { settings, version, edits } = await loadReplySettings()
  // Settings at version 0 without edits go out only if they differ from the defaults.
  const settingsUnsent = edits > 0 || (version === 0 && !hasDefaultReplySettings(settings))
  const first: readonly PendingChange[] = [
    ...removals.map((key): PendingChange => ({ change: { key, deleted: true } })),
    ...(settingsUnsent ? [{ change: { key: REPLY_SETTINGS_SYNC_KEY, data: { ...settings } }, edits }] : [])
  ]
  const batch = first.filter(({ change }) => !pushed.has(change.key))

  let chars = 0
  for (const draft of await db.replyDrafts.toArray()) {
    if (pushed.has(draft.id) || !isUnsent(draft)) continue
    const data = encodeReplyDraft(draft)
    const { length } = JSON.stringify(data)
    // The whole push would be refused for it, every time. It stays on this device.
    if (length > MAX_ACCOUNT_SYNC_ITEM_CHARS) continue
    chars += length
    // With 499,000 characters counted, a draft of 2,000 ends the batch. Its key isn't in `pushed`
    // yet, so a later batch of the run can take it.
    if (chars > MAX_PUSH_CHARS) break
    batch.push({ change: { key: draft.id, data }, edits: draft.edits })
  }
  return batch.slice(0, MAX_ACCOUNT_SYNC_CHANGES)
}

export function applyAcks(
  account: string,
  batch: readonly PendingChange[],
  acks: readonly SyncAck[],
  now: number
): Promise<void> {
  const sentEdits = new Map(batch.map(({ change, edits }) => [change.key, edits]))
  return inReplyTransaction(async () => {
    // Read afresh, as removals may have been added since the batch was made, and storing an older
    // list would lose them.
    const state = await currentState(account)
    const removals = new Set(state.removals)
    for (const ack of acks) {
      const confirm = <Item extends SyncedRecord>(item: Item) => confirmed(item, ack.version, sentEdits.get(ack.key))
      if (ack.key === REPLY_SETTINGS_SYNC_KEY) {
        if (!ack.deleted) await storeReplySettings(confirm, now)
      } else if (ack.deleted) {
        removals.delete(ack.key)
        await markHandled(ack.key, now)
      } else {
        const draft = await db.replyDrafts.get(ack.key)
        // A draft that was removed during the push must not come back through its acknowledgement.
        if (draft) await db.replyDrafts.put(confirm(draft))
      }
    }
    await storeReplySyncState({ ...state, removals: [...removals] })
  })
}
