import type { Transaction } from 'dexie'
import type { MessageRow } from '../message-row.ts'
import { type ImapCheckpoint, isGmailCheckpoint, type SyncState } from '../sync-state.ts'

/**
 * Some checkpoints had run ahead of the mail that was stored. They go back to the newest cached message, so
 * that the next sync fetches what is missing.
 */
export async function repairImapCheckpoints(transaction: Transaction): Promise<void> {
  const states = transaction.table<SyncState>('syncStates')
  for (const state of await imapCheckpoints(transaction)) {
    const { accountId, folder, highestUid, uidValidity } = state
    if (highestUid === 0) continue
    const newest = await transaction
      .table<MessageRow>('messages')
      .where('[accountId+folder+uid]')
      .between([accountId, folder, 0], [accountId, folder, highestUid], true, true)
      .reverse()
      .filter((row) => row.uidValidity === uidValidity)
      .first()
    const reached = newest?.uid ?? 0
    if (reached >= highestUid) continue
    const { oldestUid: _oldest, flagScanUid: _scan, ...rest } = state
    const repaired = newest ? state : { ...rest, olderExhausted: false }
    await states.put({ ...repaired, highestUid: reached, repairThroughUid: highestUid })
  }
}

/** The walk through older mail could end early; it begins again at the top and adds only what is missing. */
export async function reopenImapHistory(transaction: Transaction): Promise<void> {
  const states = await imapCheckpoints(transaction)
  await transaction.table<SyncState>('syncStates').bulkPut(
    states.map(({ oldestUid: _oldest, ...state }) => ({
      ...state,
      ...(state.highestUid > 0 && { oldestUid: state.highestUid + 1 }),
      olderExhausted: false
    }))
  )
}

async function imapCheckpoints(transaction: Transaction): Promise<ImapCheckpoint[]> {
  const states = await transaction.table<SyncState>('syncStates').toArray()
  return states.filter((state) => !isGmailCheckpoint(state))
}
